/** Most screens are laid out in the device's own width. */
export const defaultViewport = 'width=device-width, initial-scale=1.0, user-scalable=no';

const fullWidth = 1920;
const fullHeight = 1080;
const smallestPortraitWidth = 325;

/**
 * The viewport that fits the layout to a native screen: small TVs and tablets show the full layout made smaller, very
 * narrow phones a little more width than they have. The inline script of `app.html` follows the same rule.
 */
export function viewportFor(width: number, height: number): string {
  const scaled = (layoutWidth: number, ratio: number) => {
    const scale = Math.max(ratio, 0.1).toFixed(3);
    return `width=${layoutWidth}, initial-scale=${scale}, maximum-scale=${scale}, user-scalable=no`;
  };
  if (width > height && width >= 768 && width < fullWidth) {
    return scaled(fullWidth, Math.min(width / fullWidth, height / fullHeight));
  }
  if (width <= height && width <= smallestPortraitWidth) {
    return scaled(smallestPortraitWidth, width / smallestPortraitWidth);
  }
  return defaultViewport;
}
