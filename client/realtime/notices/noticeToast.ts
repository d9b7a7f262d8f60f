import { h } from 'vue'
import { toast } from '@/kit/toast'
import { createTaskNotifications } from './taskNotifications'
import type { ShowNotice } from './taskNotifications'

/**
 * The queue goes on when the content has left the page, whatever removed it: time, the close button,
 * or another toast in its place.
 */
const showNotice: ShowNotice = ({ type, message, duration, showClose, customClass }, onClosed) => {
  const content = h('span', { onVnodeUnmounted: onClosed }, message)
  return toast[type]({ message: content, duration, showClose, customClass })
}

/** The one queue of what the live task has to say. */
export const taskNotifications = createTaskNotifications(showNotice)
