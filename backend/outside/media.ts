// The files behind the addresses that the picture services hand out: eight drawings and one short film.
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';

const drawings = ['lake', 'lighthouse', 'birches', 'winter', 'lavender', 'orchard', 'sill', 'two-homes'];
const widths: Record<string, number> = { sd: 640, hd: 1280, fhd: 1920, '2k': 2560, '4k': 3840, '8k': 7680, UHD: 3840 };

const read = (name: string) => readFile(new URL(`media/${name}`, import.meta.url));

/** The same drawing in every size class, which ends a file's name. */
async function draw(path: string): Promise<string> {
  const [, name = path, size = ''] = /^(.*)_([a-z\d]+)\.\w+$/i.exec(path) ?? [];
  const drawing = drawings[createHash('sha256').update(name).digest().readUInt8() % drawings.length];
  const width = Object.hasOwn(widths, size) ? widths[size]! : 1920;
  return String(await read(`wallpaper-${drawing}.svg`)).replace(
    /<svg[^>]*/,
    (tag) => `${tag.replace(/ (width|height)="[^"]*"/g, '')} width="${width}" height="${(width * 9) / 16}"`
  );
}

/** Browsers go by the type and not by the name, so every picture is the drawing as it is. */
export async function sendMedia(response: ServerResponse, path: string): Promise<boolean> {
  const isFilm = /\.(mov|mp4|webm)$/.test(path);
  if (!isFilm && !/\.(jpg|png|webp)$/.test(path)) return false;
  const content = await (isFilm ? read('flight.webm') : draw(path));
  response.writeHead(200, { 'content-type': isFilm ? 'video/webm' : 'image/svg+xml', 'cache-control': 'max-age=3600' });
  response.end(content);
  return true;
}
