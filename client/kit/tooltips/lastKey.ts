/** Whether the focus may have moved because something was closed: it returns to a control that is known. */
let lastKey = ''
window.addEventListener('keydown', ({ key }) => (lastKey = key), { capture: true, passive: true })

export const isFocusGivenBack = (): boolean => ['Escape', 'Enter', ' '].includes(lastKey)
