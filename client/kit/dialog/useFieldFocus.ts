import { type Ref, watch } from 'vue'

/**
 * Selects a dialog's only field whenever that can be typed in: at the opening, and after a failed save,
 * during which the field was disabled and lost the focus.
 */
export function useFieldFocus(
  field: Readonly<Ref<HTMLInputElement | null>>,
  isEditable: () => boolean,
): void {
  watch(isEditable, (editable, _before, onCleanup) => {
    if (!editable) return
    // By then the dialog has noted where the focus came from, and can give it back.
    const frame = requestAnimationFrame(() => {
      field.value?.focus()
      field.value?.select()
    })
    onCleanup(() => cancelAnimationFrame(frame))
  })
}
