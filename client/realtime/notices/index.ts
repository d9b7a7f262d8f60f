export { taskNotifications } from './noticeToast'
export { TransError, TransErrorType } from './transError'
export { useTransErrorHandler } from './transErrorHandler'
