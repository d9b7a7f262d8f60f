import { nextTick, type Ref, watch } from 'vue'

/** A button that is disabled while it works drops the focus. After that the next press belongs to it again. */
export function useRegainedFocus(
  button: Readonly<Ref<HTMLButtonElement | null>>,
  isDisabled: () => boolean | undefined,
): void {
  let hadFocus = false
  watch(isDisabled, async (disabled) => {
    if (disabled) hadFocus = document.activeElement === button.value
    await nextTick()
    if (!disabled && hadFocus && document.activeElement === document.body)
      button.value?.focus({ preventScroll: true })
  })
}
