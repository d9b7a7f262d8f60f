/** Notices as they appear on screen. They stay until somebody closes them. */
import type { VNode } from 'vue'

/**
 * Each call to toast adds a record to shown, with its text taken from a string, an options object
 * or a vnode; closing a toast leaves its record in the list.
 */
export interface ShownToast {
  type: string
  text: string
  close(): void
}

interface ToastOptions {
  message: VNode | string
}

export const shown: ShownToast[] = []

function show(type: string, content: ToastOptions | string) {
  const message = typeof content === 'string' ? content : content.message
  const isText = typeof message === 'string'
  const toast: ShownToast = {
    type,
    text: isText ? message : String(message.children),
    close() {
      const props = isText ? null : message.props
      // Closing runs the vnode's own unmount hook, as nothing is really mounted here. Plain text
      // has none, and a second close runs it again.
      const onGone = props?.onVnodeUnmounted as (() => void) | undefined
      onGone?.()
    },
  }
  shown.push(toast)
  return toast
}

const ofType = (type: string) => (content: ToastOptions | string) => show(type, content)

export const toast = {
  info: ofType('info'),
  success: ofType('success'),
  warning: ofType('warning'),
  error: ofType('error'),
}
