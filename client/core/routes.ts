import type { RouteComponent } from 'vue-router'

export const RouteName = {
  HOME: 'home',
  WX_LOGIN: 'wxlogin',
  ORDER: 'order',
  USAGE: 'usage',
  TRANS_TASK: 'transTask',
  SPEECH_SHARE_VIEWER: 'speechShareViewer',
  CALL_LINK_GUEST: 'callLinkGuest',
  ORGANIZATION: 'organization',
  SCAN_QR: 'scanQr',
} as const
export type RouteName = (typeof RouteName)[keyof typeof RouteName]

/** Where people work in their own account, as against the pages of a viewer, a call's guest or a sign-in. */
export const ACCOUNT_PAGES: readonly RouteName[] = [
  RouteName.HOME,
  RouteName.TRANS_TASK,
  RouteName.ORDER,
  RouteName.USAGE,
  RouteName.ORGANIZATION,
]
export const isAccountPage = (name: unknown): boolean => ACCOUNT_PAGES.some((page) => page === name)

export interface Page {
  name: RouteName
  /** Below the region, without a slash in front. */
  path: string
  /** Runs with the first visit. */
  load: () => Promise<RouteComponent | { default: RouteComponent }>
}

const pages = new Map<RouteName, Page>()

/** For an area's `install.ts`: the router is made from the pages that were added. */
export function addPage(page: Page): void {
  pages.set(page.name, page)
}

export const addedPages = (): Page[] => [...pages.values()]
