/**
 * The page that somebody opened while signed out, or was on when their session ended. The sign-in leads there. It is
 * kept for the tab, since a change of region and a reload may come in between.
 */
import * as v from 'valibot'
import { onScopeDispose, watch } from 'vue'
import { readTabText, removeTabText, writeTabMark } from './platform/localText'
import { isSupportedRegion, type Region } from './region/endpoints'

const KEY = 'rovuze_wanted_page'
const KEPT_IN_ONE_REGION = /^\/(\w+)\/(?:speech-share\/|trans-task\?(?:.*&)?(?:id|sharedGrantId)=)/

const wantedPage = v.object({
  /** As in the address, region included. */
  path: v.string(),
  /** Whose session ended there, and in which workspace. A link is for whoever signs in. */
  left: v.nullable(v.object({ owner: v.string(), workspace: v.nullable(v.union([v.string(), v.number()])) })),
})
export type WantedPage = v.InferOutput<typeof wantedPage>

export const wantPage = (page: WantedPage): void => void writeTabMark(KEY, JSON.stringify(page))

export function readWantedPage(): WantedPage | null {
  try {
    return v.parse(wantedPage, JSON.parse(readTabText(KEY) ?? ''))
  } catch {
    // None, or not ours.
    return null
  }
}

export function takeWantedPage(): WantedPage | null {
  const page = readWantedPage()
  removeTabText(KEY)
  return page
}

/** The region outside which a presentation or a record can't be had. Null for pages that every region has. */
export function regionBoundTo(path: string): Region | null {
  const region = KEPT_IN_ONE_REGION.exec(path)?.[1]
  return isSupportedRegion(region) ? region : null
}

let openContent: Record<string, string> = {}

/** For a page whose address doesn't say what is open in it: the query that would open it again. */
export function describeContent(query: () => Record<string, string>): void {
  // The end of a session empties the page at once. What counts is what was last drawn.
  watch(query, (now) => (openContent = now), { immediate: true, flush: 'post' })
  onScopeDispose(() => (openContent = {}))
}
export const describedContent = (): Record<string, string> => openContent
