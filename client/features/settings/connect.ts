import { until } from '@vueuse/core'
import { sleep } from '@shared/util/time'
import { accountPort, useUserSettingsStore } from '@/core/account'
import { connectPort } from '@/core/port'
import { RouteName } from '@/core/routes'
import { useVersionStore } from '@/core/versions'
import { settingsPort } from '@/features/home'
import { useAppRating } from '@/kit/rating'
import { openPanel } from './openPanel'

const RATING_DELAY_MS = 2000

const isAtHome = (): boolean => accountPort.currentRoute().name === RouteName.HOME

/** Only on the home screen: somebody who followed a link into a call or a talk is not interrupted. */
async function askForRatingLater(): Promise<void> {
  const { isSupportedAppRatingPlatform, showRatingOnAppOpen } = useAppRating()
  await useVersionStore().initVersionInfo()
  if (!isSupportedAppRatingPlatform.value) return
  await until(isAtHome).toBe(true)
  await sleep(RATING_DELAY_MS)
  if (isAtHome()) await showRatingOnAppOpen()
}

/** What the settings do once in a run of the client, whether the panel is opened or not. */
export function connectSettings(): void {
  connectPort(settingsPort, { back: () => openPanel.value?.back() ?? false })
  // From now on the store loads after every sign-in.
  useUserSettingsStore()
  askForRatingLater().catch((error: unknown) => console.warn('[AppRating] The version is unknown:', error))
}
