import type { Attachment } from 'svelte/attachments';

interface ImageLoadingSpinnerOptions {
  /** Classes of the spinner, for its colour. */
  spinnerClass?: string;
  /** Classes of what covers the image. */
  overlayClass?: string;
}

/** Covers a picture with a spinner until it is there: `<img src={photo} alt="" {@attach imageLoadingSpinner()} />`. */
export function imageLoadingSpinner(options: ImageLoadingSpinnerOptions = {}): Attachment<HTMLImageElement> {
  const { spinnerClass = 'text-purple-400', overlayClass = 'bg-transparent' } = options;

  return (image) => {
    image.draggable = false;
    image.classList.add('select-none');
    const parent = image.parentElement;
    if (!parent || (image.complete && image.naturalWidth)) return;

    const isPositioned = getComputedStyle(parent).position !== 'static';
    if (!isPositioned) parent.classList.add('relative');
    const overlay = document.createElement('span');
    overlay.className = `absolute inset-0 z-ripple grid place-items-center ${overlayClass}`;
    const spinner = document.createElement('span');
    spinner.className = `icon-spinner-bold animate-turn text-[1.5rem] ${spinnerClass}`;
    overlay.append(spinner);
    parent.append(overlay);

    const remove = () => overlay.remove();
    image.addEventListener('load', remove);
    image.addEventListener('error', remove);
    return () => {
      image.removeEventListener('load', remove);
      image.removeEventListener('error', remove);
      remove();
      if (!isPositioned) parent.classList.remove('relative');
    };
  };
}
