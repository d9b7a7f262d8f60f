/*
 * Checks how failures reported through `toastPort` become toasts once `installKit` has connected
 * it. The tests call the port directly, as the core would, and then read the texts of the messages
 * that stand in the page. Each test takes one way through the port's `error`: plain messages are
 * grouped, general ones give way to the caller's words, and those with `unansweredSince` are told
 * once for an outage. All tests share one document, so toasts are closed between them.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { toastPort } from '@/core/http'
import { installKit } from './install'
import { painted, still } from './testing/stage'
import { closeToasts, noteWorded, toast } from './toast'

// Once for the whole file, since each call adds another watcher and registers the global dialogs
// again.
beforeAll(installKit)
afterEach(async () => {
  closeToasts()
  // Waits until the page has settled, so that a closing toast isn't counted by the next test.
  await still()
})

/**
 * Texts in document order. Grouped repeats share one element, so they count once here.
 */
const shown = (): (string | null)[] =>
  [...document.querySelectorAll('.el-message__content')].map((one) => one.textContent)

// Four reports leave two toasts: the last "Server error" joins the first one although another
// message came between them.
it('reports calls that fail alike in one toast', async () => {
  for (const message of ['Server error', 'Server error', 'Not allowed', 'Server error']) {
    toastPort.error(message, { onboardingLight: false })
  }
  await painted()
  expect(shown()).toEqual(['Server error', 'Not allowed'])
})

it('tells of one failure once, in the words of whoever made the call if it has any', async () => {
  // The toast is asked for before the promise rejects, as in a real call, so the caller's `catch`
  // still has time to put its own words in place of the general ones.
  const fail = (): Promise<never> => {
    toastPort.error('Network error', { onboardingLight: false, isGeneral: true })
    return Promise.reject(new Error('offline'))
  }
  await fail().catch(() => toast.error('Rename failed'))
  await painted()
  expect(shown()).toEqual(['Rename failed'])

  // `noteWorded` shows nothing itself, but counts as the caller having spoken, so the list stays
  // as it was.
  await fail().catch(noteWorded)
  await painted()
  expect(shown()).toEqual(['Rename failed'])

  // A caller that swallows the error in silence leaves the general message standing. It comes with
  // a delay, hence the polling.
  await fail().catch(() => undefined)
  await expect.poll(shown).toEqual(['Rename failed', 'Network error'])
})

it('tells of one outage once, however many calls it fails and whatever they say', async () => {
  // Stands for the moment since which calls have gone unanswered. Calls with the same moment
  // belong to one outage.
  const since = performance.now()
  const fail = (message: string, unansweredSince: number): void =>
    toastPort.error(message, { onboardingLight: false, unansweredSince })
  fail('Check your status', since)
  fail('Check your status', since)
  await expect.poll(shown).toEqual(['Check your status'])
  fail('Check your connection', since)
  // A toast that must not come can't be polled for, so the page is given time to show it first.
  await still()
  expect(shown()).toEqual(['Check your status'])

  // This moment lies after the first telling, so the failure counts as a new outage and is told.
  fail('Check your connection', performance.now())
  await expect.poll(shown).toEqual(['Check your status', 'Check your connection'])
})
