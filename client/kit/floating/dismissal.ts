import { type InjectionKey, onScopeDispose, type Ref, watch } from 'vue'
import { isComposing } from '../isComposing'

/**
 * Everything that a press beside it or Escape closes. One press may close several; one Escape closes the
 * newest alone, and goes no further, so that the dialog around it stays.
 */
export interface Dismissable {
  /** Whether the target belongs to it: its trigger, its box. */
  contains(target: Node): boolean
  /** What it was opened from, if that can be dismissed too. */
  readonly parent?: Dismissable | null
  /** Whether the press that closes it does nothing else. */
  takesPress?(): boolean
  close(reason: 'outside' | 'escape'): void
}

/** The panel inside which a component stands. */
export const PARENT_POPUP: InjectionKey<Dismissable> = Symbol('parentPopup')

const open: Dismissable[] = []

/** The lists and calendars of Element Plus stand at the end of the page, outside what they were opened from. */
const TELEPORTED_LIST = ':is(.el-select__popper, .el-picker__popper, .el-dropdown__popper)'

/** One that the same press has just closed still counts. */
export const hasOpenChild = (one: Dismissable): boolean => open.some(({ parent }) => parent === one)

/** It, and all that was opened from it. */
const familyOf = (one: Dismissable): Dismissable[] =>
  open.filter((other) => {
    let at: Dismissable | null | undefined = other
    while (at && at !== one) at = at.parent
    return at === one
  })

/** Returns what it has closed. */
function closeOutside(target: EventTarget | null): Dismissable[] {
  const at = target instanceof Node ? target : document.body
  if (at instanceof Element && at.closest(TELEPORTED_LIST)) return []
  const outside = open.toReversed().filter((one) => !familyOf(one).some((other) => other.contains(at)))
  for (const one of outside) one.close('outside')
  return outside
}
function dropClickOfThisPress(): void {
  const press = new AbortController()
  const { signal } = press
  function drop(event: MouseEvent): void {
    // Keys click without a pointer.
    if (event.detail === 0) return
    press.abort()
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('click', drop, { capture: true, signal })
  // A press that was moved away ends in no click.
  window.addEventListener('pointerdown', () => press.abort(), { capture: true, signal })
}
function onPointerDown({ target }: PointerEvent): void {
  if (closeOutside(target).some((one) => one.takesPress?.())) dropClickOfThisPress()
}
/** A press inside an embedded page reaches us only as a lost focus. */
const onBlur = (): void => {
  if (document.activeElement instanceof HTMLIFrameElement) closeOutside(document.activeElement)
}
function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
  if (document.querySelector(`${TELEPORTED_LIST}[aria-hidden='false']`)) return
  event.preventDefault()
  event.stopPropagation()
  // A held key is still the same Escape.
  if (!event.repeat) open.at(-1)?.close('escape')
}

function listen(change: 'addEventListener' | 'removeEventListener'): void {
  document[change]('pointerdown', onPointerDown as EventListener, true)
  document[change]('keydown', onKeyDown as EventListener, true)
  window[change]('blur', onBlur)
}

function add(one: Dismissable): void {
  if (open.length === 0) listen('addEventListener')
  open.push(one)
}
function remove(one: Dismissable): void {
  const at = open.indexOf(one)
  if (at < 0) return
  open.splice(at, 1)
  if (open.length === 0) listen('removeEventListener')
}

/** Lets a press beside it and Escape close something while it is open. Returns it, as a parent for others. */
export function useDismissable({
  open: isOpen,
  ...one
}: Dismissable & { open: Readonly<Ref<boolean>> }): Dismissable {
  watch(isOpen, (value) => (value ? add(one) : remove(one)), { immediate: true })
  onScopeDispose(() => remove(one))
  return one
}
