/** Holds the fields of one step of a form. */
export const boxClass = 'grid grid-cols-[minmax(0,1fr)] gap-4 rounded-row bg-plain p-4 ring-1 ring-line ring-inset';

/** The size of a form's heading; capitals need less. */
export const headingClass = (isInCapitals = false) =>
  isInCapitals ? 'text-md tracking-wide uppercase' : 'text-title-sm';

/** The small label of a field inside such a box. */
export const capsClass = 'text-xs font-bold tracking-[0.08em] text-soft uppercase';
