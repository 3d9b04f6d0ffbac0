/** A neutral picture that says there is none. Part of the code, so that it shows without a network, too. */
const placeholder = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96" fill="none" stroke="#9ca3af" stroke-width="4">
    <rect width="96" height="96" fill="#e5e7eb" stroke="none"/>
    <rect x="22" y="26" width="52" height="44" rx="6"/>
    <circle cx="38" cy="41" r="5"/>
    <path d="m24 64 17-14 10 8 10-9 12 11" stroke-linejoin="round"/>
  </svg>`
)}`;

/** For an image's `onerror`: shows the placeholder instead of a broken picture. */
export function handleImageError(event: Event): void {
  (event.currentTarget as HTMLImageElement).src = placeholder;
}
