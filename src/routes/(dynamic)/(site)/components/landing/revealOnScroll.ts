/**
 * An attachment that lets a block fade in when it first comes into view. The page is drawn before its script arrives,
 * so a block that is on screen by then stays as it is.
 */
export function revealOnScroll(block: HTMLElement): () => void {
  const observer = new IntersectionObserver(
    (entries) => {
      const { top, bottom } = entries.at(-1)!.boundingClientRect;
      const wasOnScreen = !block.dataset.reveal && top < innerHeight && bottom > 0;
      const isShown = wasOnScreen || entries.some((entry) => entry.isIntersecting);
      block.dataset.reveal = isShown ? 'shown' : 'waiting';
      if (isShown) observer.disconnect();
    },
    { rootMargin: '-60px' }
  );
  observer.observe(block);
  return () => observer.disconnect();
}
