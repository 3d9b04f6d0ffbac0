// Stands in for the services that a TV asks for weather and pictures, each under /outside/NAME/, so that a fault can
// be given to one of them alone.
import { type Handler, sendJson } from '../http.ts';
import { sendMedia } from './media.ts';
import { pictureServices } from './pictureServices.ts';
import { weatherServices } from './weatherServices.ts';

export function createOutside(now: () => Date): Handler {
  const services = [...weatherServices(now), ...pictureServices];
  return {
    async handle(_request, response, url) {
      const [, path] = /^\/outside(\/.*)/.exec(url.pathname) ?? [];
      if (!path) return false;
      const [, answer] = services.find(([pattern]) => pattern.test(path)) ?? [];
      return answer ? sendJson(response, 200, answer(url)) : sendMedia(response, path);
    }
  };
}
