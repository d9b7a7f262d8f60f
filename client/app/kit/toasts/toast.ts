import {
  ElMessage,
  type MessageHandler,
  type MessageParams,
} from 'element-plus/es/components/message/index.mjs'
import 'element-plus/es/components/message/style/css'

export type ToastType = 'success' | 'info' | 'warning' | 'error'
export type ToastContent = MessageParams

/** Short notices at the top of the window, in their four kinds. */
const show =
  (type: ToastType) =>
  (content: ToastContent): MessageHandler =>
    ElMessage[type](content)

export const toast = {
  success: show('success'),
  info: show('info'),
  warning: show('warning'),
  error: show('error'),
}
