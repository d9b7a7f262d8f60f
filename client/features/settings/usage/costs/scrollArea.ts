/** The nearest box around an element in which it scrolls. */
export function scrollAreaOf(element: HTMLElement | null): HTMLElement | null {
  let area = element?.parentElement ?? null
  while (area && !/auto|scroll/.test(getComputedStyle(area).overflowY)) area = area.parentElement
  return area
}
