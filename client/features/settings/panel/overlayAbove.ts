const isFadingOut = (dialog: HTMLElement): boolean =>
  dialog.querySelector('.base-dialog-container[class*="-leave-active"]') !== null

/** Whether another dialog, or a popover of this one, lies above the dialog that holds the element. */
export function hasOverlayAbove(element: HTMLElement | null): boolean {
  const own = element?.closest<HTMLElement>('.base-dialog')
  if (!own) return false
  if (own.querySelector('.popup-panel:not([class*="-leave-active"])')) return true
  return [...document.querySelectorAll<HTMLElement>('.base-dialog')].some(
    (other) => Number(other.style.zIndex) > Number(own.style.zIndex) && !isFadingOut(other),
  )
}
