import type { ObjectDirective } from 'vue'

/** Out of use, but not disabled: the browser would drop the focus that they have. */
const held = new WeakSet<HTMLButtonElement>()

function setOutOfUse(button: HTMLButtonElement, isOutOfUse: boolean): void {
  const isHeld = isOutOfUse && document.activeElement === button
  button.disabled = isOutOfUse && !isHeld
  if (isHeld === held.has(button)) return
  if (isHeld) {
    held.add(button)
    button.ariaDisabled = 'true'
  } else {
    held.delete(button)
    button.ariaDisabled = null
  }
}

/** `v-disabled` is like `disabled`, except that a button which has the focus keeps it until that is led elsewhere. */
export const vDisabled: ObjectDirective<HTMLButtonElement, boolean | undefined> = {
  created(button, { value }) {
    button.disabled = Boolean(value)
    button.addEventListener(
      'click',
      (click) => {
        if (!held.has(button)) return
        click.preventDefault()
        click.stopImmediatePropagation()
      },
      { capture: true },
    )
    // Also when the window is left, where it is still the active element and stays as it is.
    button.addEventListener('blur', () => held.has(button) && setOutOfUse(button, true))
  },
  beforeUpdate(button, { value, oldValue }) {
    if (Boolean(value) !== Boolean(oldValue)) setOutOfUse(button, Boolean(value))
  },
}
