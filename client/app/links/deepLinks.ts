/** Decides where an address from outside leads. Any other app can send one, so all that is unknown is ignored. */
import type { Router } from 'vue-router'
import { getCurrentRegion } from '@/core/region'
import { type AppHandoffTarget, parseAppHandoffUrl } from '@/kit/appHandoff'
import { enterRegion } from '../enterRegion'
import { isAppLink, isWidgetLink } from './appLink'
import { DeeplinkService } from './deeplinkService'
import { handleLegacyDeepLink } from './legacyLinks'
import type { WidgetLinkHandler } from './widgetLinks'

/** No link of ours has these in its query. */
const PROTOTYPE_KEYS = ['__proto__', 'constructor', 'prototype']

function pathOf(target: AppHandoffTarget): string {
  const root = `/${target.region}`
  if (target.type === 'call') return `${root}/call/${encodeURIComponent(target.callCode)}`
  if (target.type === 'speech_share') return `${root}/speech-share/${encodeURIComponent(target.shareCode)}`
  return root
}

/** A call's guest page works in any region; every other page needs the client in its own. */
export async function openAppLinkTarget(target: AppHandoffTarget, router: Router): Promise<void> {
  const path = pathOf(target)
  if (target.type === 'call' || target.region === getCurrentRegion()) await router.replace(path)
  else await enterRegion(target.region, path)
}

const ignore = (url: URL): void => console.warn('[main] Ignored untrusted app URL:', url.protocol, url.host)

export function initDeepLinks(router: Router, openWidgetLink: WidgetLinkHandler): Promise<void> {
  const service = DeeplinkService.getInstance()

  function onReceive(address: string): Promise<unknown> | void {
    const url = new URL(address)
    if (PROTOTYPE_KEYS.some((key) => url.searchParams.has(key))) return ignore(url)
    if (isWidgetLink(url)) return openWidgetLink(address)
    if (isAppLink(url)) return handleLegacyDeepLink(service.parseDeepLink(address), router)
    const target = parseAppHandoffUrl(address, getCurrentRegion())
    return target ? openAppLinkTarget(target, router) : ignore(url)
  }

  return service.init({ onReceive, onError: (error) => console.warn('[main] A deep link failed:', error) })
}
