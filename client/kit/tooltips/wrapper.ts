/** What a wrapper without a box of its own stands for. */
export const wrapperOf = (wrapper: HTMLElement): Element =>
  getComputedStyle(wrapper).display === 'contents' ? (wrapper.firstElementChild ?? wrapper) : wrapper

/** The one piece of markup that texts may hold is a line break. */
export const breakLines = (text: string): string => text.replace(/<br\s*\/?>/gi, '\n')
