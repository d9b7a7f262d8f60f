/** Tells the service that a call is over. Until it knows, the call goes on there and no other can begin. */
import { ref } from 'vue'
import { createLatest } from '@shared/util/latest'
import type { ServiceCallOptions } from '@/core/http'
import { readTabText, removeTabText, writeTabMark } from '@/core/platform'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, isCallGone, logFailure } from '../api/failures'
import { untilAnswered } from '../api/patience'

const UNTOLD_KEY = 'callLink.untoldEnd'

export function createServiceEnd() {
  const ends = createLatest()
  const isEndDelayed = ref(false)
  /** The call that is being ended. */
  let untold = readTabText(UNTOLD_KEY)

  function settle(): void {
    untold = null
    isEndDelayed.value = false
    removeTabText(UNTOLD_KEY)
  }

  /**
   * False when the service refuses. Never fails. `signing` is for a call whose owner is no longer the one
   * who is signed in here.
   */
  async function tellEnd(callCode: string, signing?: ServiceCallOptions): Promise<boolean> {
    const isCurrent = ends.begin()
    untold = callCode
    writeTabMark(UNTOLD_KEY, callCode)
    try {
      const ask = (): Promise<unknown> => callLinkApi.endCurrentSession(callCode, signing)
      await untilAnswered(ask, () => (isEndDelayed.value = true), isCurrent)
      return true
    } catch (error) {
      logFailure('The call was not ended', error)
      return isCallGone(businessCodeOf(error))
    } finally {
      if (isCurrent()) settle()
    }
  }

  // The page was loaded anew before the service could be reached.
  if (untold) void tellEnd(untold)

  return {
    tellEnd,
    isEndDelayed,
    isBeingEnded: (callCode: string): boolean => callCode === untold,
    /** For an account that is about to be left. */
    tellEndAs: (signing?: ServiceCallOptions): unknown => untold && tellEnd(untold, signing),
  }
}

export type ServiceEnd = ReturnType<typeof createServiceEnd>
