import { useAuthStore } from '../account/authStore'
import { readTabText, writeTabMark } from '../platform/localText'
import { holdMark, isMarkHeld } from '../windowMarks'
import { type Draft, openDraft, writeAll } from './draft'
import { thingsWithDrafts } from './storage'

const takenHere = new Set<string>()

async function take(name: string): Promise<boolean> {
  if (takenHere.has(name)) return true
  const mark = `rovuze_draft|${name}`
  // Where the browser denies locks it denies the storage too, and no window sees another's drafts.
  if (await isMarkHeld(mark).catch(() => false)) return false
  holdMark(mark)
  takenHere.add(name)
  return true
}

async function takeFirst([name = '', ...others]: readonly string[]): Promise<string> {
  const isTaken = await take(name)
  return isTaken || others.length === 0 ? name : takeFirst(others)
}

/**
 * Like `openDraft`, for a form that makes sense only as a whole. Each window fills in its own. It is offered what it
 * wrote itself, also after a reload, or else the newest that was left by a window that is gone.
 */
export async function openWholeDraft(thing: string): Promise<Draft> {
  // What was typed here a moment ago may not have been written yet.
  writeAll()
  const tabKey = `rovuze_draft|${thing}`
  const own = readTabText(tabKey)
  const left = thingsWithDrafts(useAuthStore().identityKey).filter((name) => name.split('#')[0] === thing)
  const ownFirst = left.toSorted((a, b) => Number(b === own) - Number(a === own))
  const name = await takeFirst([...ownFirst, `${thing}#${Math.random().toString(36).slice(2)}`])
  writeTabMark(tabKey, name)
  return openDraft(name)
}
