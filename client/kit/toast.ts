import {
  ElMessage,
  type MessageHandler,
  type MessageParams,
} from 'element-plus/es/components/message/index.mjs'
import 'element-plus/es/components/message/style/css'
import { h, isVNode } from 'vue'
import RvIcon from './icons/RvIcon.vue'
import type { IconName } from './icons/sprite'
import './toasts/toast.css'

export type ToastType = 'success' | 'info' | 'warning' | 'error'
/** A text, something drawn, or a record with more wishes: how long, which class, a close button. */
export type ToastContent = MessageParams

const GLYPHS: Record<ToastType, IconName> = {
  success: 'done',
  info: 'info',
  warning: 'warning',
  error: 'info',
}

const toOptions = (content: ToastContent) =>
  typeof content === 'string' || typeof content === 'function' || isVNode(content)
    ? { message: content }
    : content

function kind(type: ToastType): (content: ToastContent) => MessageHandler {
  const icon = () => h(RvIcon, { name: GLYPHS[type] })
  // A text that already stands is kept longer, not shown twice.
  return (content) => ElMessage({ icon, grouping: typeof content === 'string', ...toOptions(content), type })
}

const showError = kind('error')
let generalWords: (() => void)[] = []

/** For a failure that whoever is told of it next may word better: one failure is told once. */
export function tellUnlessWorded(tell: () => void): void {
  if (generalWords.push(tell) > 1) return
  setTimeout(() => {
    const untold = generalWords
    generalWords = []
    for (const one of untold) one()
  })
}

/** The page itself says what has failed. */
export function noteWorded(): void {
  generalWords = []
}

let outageToldAt = Number.NEGATIVE_INFINITY

/** Somebody who reads that the line is gone knows why all that they had asked for until then doesn't come. */
export function noteOutageTold(): void {
  outageToldAt = performance.now()
}

/** An outage fails call after call, each at its own time and in words of its own. */
export function tellOutageOnce(since: number, tell: () => void): void {
  tellUnlessWorded(() => {
    if (since < outageToldAt) return
    noteOutageTold()
    tell()
  })
}

/** Short notices at the top of the window. The handle closes one before its time. */
export const toast = {
  success: kind('success'),
  info: kind('info'),
  warning: kind('warning'),
  error(content: ToastContent): MessageHandler {
    noteWorded()
    return showError(content)
  },
}

export const closeToasts = (): void => ElMessage.closeAll()
