// @vitest-environment-options { "url": "https://app.example.org" }
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { openStores } from '../../testing/stores'
import { createFakeShare } from '../testing/fakeShare'
import { useSpeechShareViewer } from '../useSpeechShareViewer'
import { useViewerEntry } from './useViewerEntry'

vi.mock('@/features/speech', () => ({
  refreshSpeechShareTtsCatalog: async () => {},
  isSpeechShareTargetPlayable: () => false,
  loadTtsSound: () => new Promise(() => {}),
}))
vi.mock(import('@/realtime/line/page/socketSession'), async (original) => ({
  ...(await original()),
  currentSessionWsUrl: (url) => url,
}))

/**
 * The async variant lets promise callbacks run between timers, so awaited answers and the timers
 * they set come through in one pass.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/**
 * Null alone is a plain sign-out. Null with expiredUserId clears the token as well but still names
 * the reader, which lets their text stay.
 */
function become(id: number | null, expired?: { expiredUserId: string }): void {
  const token = id === null ? null : tokenOf({ id, region: 'global' })
  const userId = id === null ? null : String(id)
  useAuthStore().syncCredentials({ version: 1, token, userId, region: 'global', ...expired })
}

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

// Each row of `left` holds a sentence id and whether that sentence is marked as missed. User 7
// keeps sentence 1 and gets 2 as missed. User 8 or a sign-out makes the entry start over, and its
// reset empties the list; after a sign-out the phase is 'decided', because start returns at the
// sign-in check before it sets 'loading'.
it.each<[string, () => void, string, unknown[]]>([
  [
    'and goes on when they are back',
    () => become(7),
    'decided',
    [
      [1, false],
      [2, true],
    ],
  ],
  ['but not for somebody else', () => become(8), 'choosing', []],
  ['until they sign out', () => become(null), 'decided', []],
])('leaves the text to a viewer whose session has expired, %s', async (_what, change, phaseAfter, left) => {
  vi.useFakeTimers()
  openStores()
  become(7)
  const share = createFakeShare()
  vi.stubGlobal('WebSocket', share.Socket)
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { viewer, entry } = scope.run(() => {
    const viewer = useSpeechShareViewer()
    return { viewer, entry: useViewerEntry({ viewer, shareCode: ref('ROOM'), goHome() {} }) }
  })!
  const read = () => viewer.sentenceList.value.map((one) => [one.sentenceId, one.missed !== undefined])
  await pass(1000)
  entry.enter()
  await pass(1000)
  share.speak()

  become(null, { expiredUserId: '7' })
  await pass(20_000)
  // Twenty seconds leave room for a reconnect try to show itself. With text on the page
  // asksForSignIn stays false, although nobody is signed in.
  expect([read(), entry.asksForSignIn.value, share.openSockets()]).toEqual([[[1, false]], false, []])

  change()
  await pass(1000)
  share.speak()
  expect([entry.phase.value, read()]).toEqual([phaseAfter, left])
})
