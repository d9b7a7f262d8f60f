import { computed, reactive, readonly } from 'vue'
import { findKeptClear, findNewestText, findRoom } from '../window/noticeRoom'
import { hasOpenOverlay } from '../window/overlays'

const GAP_PX = 8
const DEFAULT_TOP_PX = 16
const LEAST_HEIGHT_PX = 36
/** Class of Element Plus's own toasts. */
const KIT_TOAST = 'el-message'
/** Root style variable that says where the first toast stands; without it, `DEFAULT_TOP_PX`. */
export const TOAST_TOP_OFFSET = '--el-message-top-offset'

export interface PersistentToast {
  id: string
  message: string
  action?: { label: string; onClick: () => void }
  top: number
}

type Slot =
  | { kind: 'kit'; element: HTMLElement; height: number }
  | { kind: 'persistent'; id: string; height: number }

const toasts = reactive<PersistentToast[]>([])
let slots: Slot[] = []
let started = false
let layingOut = false
let pendingFrame = 0
let documentObserver: MutationObserver | undefined
let sizeObserver: ResizeObserver | undefined

interface ToastSize {
  height: number
  width: number
}

/** What people can press: the page, or the dialog above all others. Undefined while something else covers the page. */
function findFront(): ParentNode | undefined {
  if (!hasOpenOverlay.value) return document
  const dialogs = [...document.querySelectorAll<HTMLElement>('.base-dialog')]
  return dialogs.sort((a, b) => Number(b.style.zIndex) - Number(a.style.zIndex))[0]
}

/**
 * Answers where the toasts of a stack stand, counted from the safe area's top: below the title bar, on no controls that
 * are kept clear, and off the newest text if the window has room for all of them there. What a dialog covers needs no
 * room.
 */
function findPlaces(toastSizes: readonly ToastSize[]): number[] {
  const root = getComputedStyle(document.documentElement)
  const offset = parseFloat(root.getPropertyValue(TOAST_TOP_OFFSET))
  const safeTop = parseFloat(root.getPropertyValue('--app-safe-top')) || 0
  const middle = window.innerWidth / 2
  const front = findFront()

  /** Undefined when one of them has to be off the text and can't. */
  function stack(isOffText: boolean): number[] | undefined {
    let next = safeTop + (Number.isFinite(offset) ? offset : DEFAULT_TOP_PX)
    const tops: number[] = []
    for (const { height, width } of toastSizes) {
      const sides = [middle - width / 2, middle + width / 2] as const
      const keptClear = front ? findKeptClear(...sides, [], front) : []
      if (isOffText) keptClear.push(...findNewestText(...sides))
      const room = findRoom(keptClear, next, height, GAP_PX)
      if (room === undefined && isOffText) return undefined
      const top = room ?? next
      tops.push(top - safeTop)
      next = top + height + GAP_PX
    }
    return tops
  }
  return (front === document && stack(true)) || stack(false)!
}

const measure = (element: HTMLElement): number =>
  Math.max(element.getBoundingClientRect().height, element.offsetHeight, LEAST_HEIGHT_PX)

function place(element: HTMLElement, top: number): void {
  const wanted = `calc(${top}px + var(--app-safe-top, 0px))`
  if (element.style.getPropertyValue('top') !== wanted) element.style.setProperty('top', wanted, 'important')
  if (element.style.getPropertyValue('margin-top') !== '0px') {
    element.style.setProperty('margin-top', '0px', 'important')
  }
}

/** Stacks the kit's toasts and ours in order of arrival. Costs nothing while no toast is up. */
function layout(): void {
  if (layingOut || slots.length === 0) return
  layingOut = true
  try {
    const shown = slots.flatMap((slot) => {
      const element =
        slot.kind === 'kit'
          ? slot.element
          : document.querySelector<HTMLElement>(`[data-persistent-toast-id="${CSS.escape(slot.id)}"]`)
      if (slot.kind === 'kit' && !slot.element.isConnected) return []
      if (element) slot.height = measure(element)
      return { slot, height: slot.height, width: element?.offsetWidth ?? 0 }
    })
    const tops = findPlaces(shown)
    for (const [at, { slot }] of shown.entries()) {
      const toast = slot.kind === 'persistent' && toasts.find(({ id }) => id === slot.id)
      if (slot.kind === 'kit') place(slot.element, tops[at]!)
      else if (toast) toast.top = tops[at]!
    }
  } finally {
    layingOut = false
  }
}

function layoutSoon(): void {
  cancelAnimationFrame(pendingFrame)
  pendingFrame = requestAnimationFrame(layout)
}

/** The page's header takes its new height only after the event. */
function onResize(): void {
  layout()
  layoutSoon()
}

const isKitToast = (element: Element): element is HTMLElement =>
  element.classList.contains(KIT_TOAST) && !element.hasAttribute('data-persistent-toast-id')

function track(element: HTMLElement): boolean {
  if (slots.some((slot) => slot.kind === 'kit' && slot.element === element)) return false
  // Only a failure may break into what a screen reader is saying.
  if (!element.classList.contains(`${KIT_TOAST}--error`)) element.setAttribute('role', 'status')
  slots.push({ kind: 'kit', element, height: measure(element) })
  sizeObserver ??= new ResizeObserver(layout)
  sizeObserver.observe(element)
  documentObserver?.observe(element, { attributes: true, attributeFilter: ['style'] })
  layout()
  layoutSoon()
  return true
}

function untrackWithin(removed: Element): boolean {
  const gone = slots.filter((slot) => slot.kind === 'kit' && removed.contains(slot.element))
  if (gone.length === 0) return false
  for (const slot of gone) if (slot.kind === 'kit') sizeObserver?.unobserve(slot.element)
  slots = slots.filter((slot) => !gone.includes(slot))
  layout()
  return true
}

function onDocumentChange(records: MutationRecord[]): void {
  if (layingOut) return
  let changed = false
  for (const record of records) {
    if (record.type === 'attributes') continue
    for (const node of record.addedNodes) {
      if (!(node instanceof Element)) continue
      const found = isKitToast(node) ? [node] : [...node.getElementsByClassName(KIT_TOAST)].filter(isKitToast)
      for (const element of found) changed = track(element) || changed
    }
    if (slots.length === 0) continue
    for (const node of record.removedNodes) {
      if (node instanceof Element) changed = untrackWithin(node) || changed
    }
  }
  if (!changed && slots.length > 0) layoutSoon()
}

function startHost(): void {
  if (started || typeof document === 'undefined') return
  started = true
  documentObserver = new MutationObserver(onDocumentChange)
  documentObserver.observe(document.body, { childList: true, subtree: true })
  for (const element of document.getElementsByClassName(KIT_TOAST)) if (isKitToast(element)) track(element)
  window.addEventListener('resize', onResize)
  layout()
}

function stopHost(): void {
  if (!started) return
  started = false
  documentObserver?.disconnect()
  sizeObserver?.disconnect()
  documentObserver = undefined
  sizeObserver = undefined
  window.removeEventListener('resize', onResize)
  slots = slots.filter((slot) => slot.kind === 'persistent')
}

type Action = PersistentToast['action']
const actionOf = (label?: string, onClick?: () => void): Action =>
  label && onClick ? { label, onClick } : undefined

function show(id: string, message: string, actionText?: string, onAction?: () => void): string {
  const action = actionOf(actionText, onAction)
  const known = toasts.find((toast) => toast.id === id)
  if (known) Object.assign(known, { message, action })
  else toasts.push({ id, message, action, top: 0 })
  if (!slots.some((slot) => slot.kind === 'persistent' && slot.id === id)) {
    // A toast of the kit that came a moment ago may not have been reported yet, and stands above.
    onDocumentChange(documentObserver?.takeRecords() ?? [])
    slots.push({ kind: 'persistent', id, height: LEAST_HEIGHT_PX })
  }
  layoutSoon()
  return id
}

interface ToastChanges {
  message?: string
  actionText?: string
  onAction?: () => void
}

function update(id: string, { message, actionText, onAction }: ToastChanges): void {
  const toast = toasts.find((one) => one.id === id)
  if (!toast) return
  if (message !== undefined) toast.message = message
  if (actionText !== undefined || onAction !== undefined) {
    toast.action = actionOf(actionText ?? toast.action?.label, onAction ?? toast.action?.onClick)
  }
  layoutSoon()
}

function closeWhere(isGone: (id: string) => boolean): void {
  const kept = toasts.filter((toast) => !isGone(toast.id))
  toasts.splice(0, toasts.length, ...kept)
  slots = slots.filter((slot) => slot.kind === 'kit' || !isGone(slot.id))
  layout()
}

const registry = {
  toasts: readonly(toasts),
  visibleCount: computed(() => toasts.length),
  show,
  update,
  close: (id: string): void => closeWhere((one) => one === id),
  closeAll: (): void => closeWhere(() => true),
  startHost,
  stopHost,
  debugRelayout: layout,
}

/** Toasts that stay until their owner closes them, and the one stack that all toasts share. */
export const usePersistentToast = (): typeof registry => registry
