export { eventBus, useEventBus } from './eventBus'
export type {
  AppEvents,
  AppEventName,
  AppEventHandler,
  ConnectionRole,
  SocketCloseEvent,
  WebsocketClosePayload,
} from './eventBus'
export { taskNotifications } from './noticeToast'
export { createTaskNotifications } from './taskNotifications'
export type { NoticeType, ShowNotice, TaskNotice, TaskNotifications } from './taskNotifications'
export type { TaskStatus } from './taskStatus'
export { TransError, TransErrorType } from './transError'
export { useTransErrorHandler } from './transErrorHandler'
export type { ErrorNoticeLevel, NotifyError } from './transErrorHandler'
