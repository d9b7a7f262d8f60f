import type { AppUpdateInfo } from '@/core/ui'
import { request } from '@/core/http'

export interface UpdateQuery {
  platform: string
  distributionChannel: string
  /** The phone's system, when a web bundle is asked for. */
  appPlatform?: string
  versionCode: number
}

export const appVersionApi = {
  /** The update that is due, or null. */
  async checkUpdate(query: UpdateQuery): Promise<AppUpdateInfo | null> {
    const answer = await request.post<AppUpdateInfo | null | undefined>('/appVersion/checkUpdate', query, {
      showLoading: false,
      showError: false,
    })
    return answer?.platform ? answer : null
  },
}
