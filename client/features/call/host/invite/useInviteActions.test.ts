/*
 * Tests the actions of the invitation's dialog under fake timers, so that each case decides how
 * much time an invitation has left. openInvite supplies an open dialog with a waiting session and
 * returns the actions together with props and isOpen. A test changes these afterwards and looks at
 * what is copied, opened or reported.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, reactive, ref } from 'vue'
import type { CallLinkSession } from '@shared/service/call'
import { useInviteActions } from './useInviteActions'

const LINK = 'https://app.test/cn/call/abc'

/**
 * The fake timers must be in place before Date.now() is read, so that the expiry and the
 * composable's clock share one time. `change` is spread last and can thus replace the expiry, even
 * by undefined. The effect scope stands in for a component and stops the watchers when the test is
 * done.
 */
function openInvite(leftMs: number, change: Partial<CallLinkSession> = {}, shareUrl = LINK) {
  vi.useFakeTimers()
  const session = {
    status: 'waiting',
    hostLang: 'en',
    guestLang: 'zh',
    expiresAt: Date.now() + leftMs,
    ...change,
  }
  const props = reactive({ shareUrl, canInvite: true, session: session as CallLinkSession })
  const isOpen = ref(true)
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return { ...scope.run(() => useInviteActions(props, isOpen))!, props, isOpen }
}

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// 61,000 ms are 61 seconds and round down to 1 minute; 59,000 ms give 0 minutes, and so the text
// without a number.
it.each([
  [61_000, 'This invite expires in about 1 minute. Please join soon.'],
  [59_000, 'This invite expires soon. Please join now.'],
])('with %i ms left copies the message, the expiry and the link', async (leftMs, expiry) => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await openInvite(leftMs).copyInvitation()
  expect(write.mock.calls[0]![0].split('\n')).toEqual([
    expect.stringMatching(/you speak (zh|Chinese), I speak (en|English)/),
    expiry,
    LINK,
  ])
})

// Only the first case hangs on the clock: of 5000 ms, 4001 pass, and the remaining 999 round down
// to 0 seconds. The others would be refused at once.
it.each([
  ['that runs out while the page sleeps', 5000, {}, LINK],
  ['without an expiry', 0, { expiresAt: undefined }, LINK],
  ['that a guest has taken', 60_000, { guestJoined: true }, LINK],
  ['with a name in its link', 60_000, {}, 'https://me@app.test/'],
  ['with a script for a link', 60_000, {}, 'data:text/html,x'],
])('does not pass on an invitation %s', async (_which, leftMs, change, link) => {
  const open = vi.spyOn(window, 'open')
  const invite = openInvite(leftMs, change, link)
  // Moves the clock but fires no timers, as in a page that slept, so the action has to read the
  // time itself.
  vi.setSystemTime(Date.now() + 4001)
  await invite.shareToWhatsApp()
  expect([invite.isValid.value, open.mock.calls]).toEqual([false, []])
})

it('tells of a blocked window and of a failed share, but not of a dismissed one', async () => {
  const invite = openInvite(60_000)
  vi.spyOn(window, 'open').mockReturnValue(null)
  await invite.shareToWhatsApp()
  expect(invite.errorKey.value).toBe('callLink.whatsAppOpenFailed')
  // Browsers reject with AbortError when the user closes the share dialog. The empty key also
  // shows that the message of the blocked window before it has been cleared.
  for (const [name, key] of [
    ['AbortError', ''],
    ['NotAllowedError', 'callLink.systemShareFailed'],
  ]) {
    navigator.share = () => Promise.reject(new DOMException('', name))
    await invite.shareBySystem()
    expect(invite.errorKey.value).toBe(key)
  }
})

it('does not call an invitation spoilt whose dialog closes because a guest rings', () => {
  const { isValid, props, isOpen } = openInvite(60_000)
  expect(isValid.value).toBe(true)
  // The guest joins and the dialog closes before isValid is read again, so it keeps its earlier
  // true. Once the dialog is open again it is worked out anew, and the guest makes it false.
  props.session.guestJoined = true
  isOpen.value = false
  expect(isValid.value).toBe(true)
  isOpen.value = true
  expect(isValid.value).toBe(false)
})
