import { computed, reactive } from 'vue'
import { type RouteLocationNormalized, useRoute } from 'vue-router'
import { isIosBrowser, readTabText, writeTabMark } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import {
  type AppHandoffTarget,
  buildAppHandoffUrl,
  getAppHandoffOrigin,
  isValidShareCode,
  normalizeRegion,
} from './links'

const DISMISSED_PREFIX = 'browser-app-link-dismissed:'

/** Holds for this page when the tab's storage can't be written. */
const dismissedKeys = reactive(new Set<string>())

function targetOf({ name, params }: RouteLocationNormalized): AppHandoffTarget {
  const param = (key: string): string => [params[key]].flat()[0] ?? ''
  const region = normalizeRegion(param('region'), getCurrentRegion())
  if (name === RouteName.CALL_LINK_GUEST) return { type: 'call', region, callCode: param('callCode') }
  const shareCode = param('shareCode')
  const isShare = name === RouteName.SPEECH_SHARE_VIEWER && isValidShareCode(shareCode)
  return isShare ? { type: 'speech_share', region, shareCode } : { type: 'home', region }
}

function keyOf(target: AppHandoffTarget): string {
  const key = `${DISMISSED_PREFIX}${target.type}:${target.region}`
  if (target.type === 'home') return key
  return `${key}:${target.type === 'call' ? target.callCode : target.shareCode}`
}

/** Whether the open page is offered in the app, and by which link. Each place is dismissed by itself. */
export function useOpenAppOffer() {
  const route = useRoute()
  const target = computed(() => targetOf(route))
  const key = computed(() => keyOf(target.value))
  const link = computed(() => buildAppHandoffUrl(target.value))
  const isDismissed = computed(() => dismissedKeys.has(key.value) || readTabText(key.value) === '1')
  // The system gives no link to the app that stays on the host of the open page.
  const canHandOff = isIosBrowser() && location.origin !== getAppHandoffOrigin()

  function dismiss(): void {
    dismissedKeys.add(key.value)
    writeTabMark(key.value, '1')
  }

  return {
    link,
    isShown: computed(() => canHandOff && link.value !== '' && !isDismissed.value),
    isSpeechShare: computed(() => target.value.type === 'speech_share'),
    dismiss,
  }
}
