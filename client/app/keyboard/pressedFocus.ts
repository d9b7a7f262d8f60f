/**
 * Safari gives a pressed button the focus only if it has a tab index of its own. Else nobody could lead the focus back
 * from a dialog or menu to the button that opened it.
 */
function takeFocus({ target }: MouseEvent): void {
  const pressed = target instanceof Element && target.closest('button, a[href]')
  if (pressed && !pressed.hasAttribute('tabindex')) pressed.setAttribute('tabindex', '0')
}

/** The browser chooses what gets the focus right after this event. */
export const focusWhatIsPressed = (): void =>
  window.addEventListener('mousedown', takeFocus, { capture: true })
