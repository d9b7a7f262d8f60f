import { definePort } from '@/core/port'

export type ToastType = 'success' | 'warning' | 'info' | 'error'

export interface ToastRecord {
  message: string
  customClass?: string
  duration?: number
  showClose?: boolean
  /** An equal text that already stands is kept longer, not shown twice. */
  grouping?: boolean
}

/** What the account's stores ask of the interface. */
export interface AccountPort {
  toast(type: ToastType, toast: ToastRecord): void
  currentRoute(): { name?: string | null; path: string }
  /** Goes to the home screen without leaving a history entry. */
  replaceWithHome(): void | Promise<unknown>
}

export const accountPort = definePort<AccountPort>({
  toast: () => undefined,
  currentRoute: () => ({ name: null, path: '/' }),
  replaceWithHome: () => undefined,
})
