/*
 * Runs the panels in a real browser, where layout, scrolling, focus and painting can be checked.
 * Before each test a container is mounted on fresh stores with a running task, and its props
 * follow the task store, overlaid by what a test puts into viewer. Most tests push sentences into
 * the store with say, wait for them to be painted and then read the page. Where the outcome may
 * take several frames they poll instead of checking once.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { type App, createApp, h, reactive, shallowRef } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { request } from '@/core/http'
import { loadLocale } from '@/locales'
import { markSentenceChanged } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import { createSentence, type SentenceWords } from '../testing/sentences'
import { painted } from '../viewport/testing/liveList'
import type { PanelsProps, ViewerPlaybackController } from './panelProps'
import TranslatePanelsContainer from './TranslatePanelsContainer.vue'

let app: App
let host: HTMLElement
let task: ReturnType<typeof useTransRecordStore>
let config: ReturnType<typeof useUserConfigStore>
/**
 * Spread last into the props of the container, so its fields win over those from the task. It is
 * shallow, so a test has to assign a whole new object.
 */
const viewer = shallowRef<Partial<PanelsProps>>({})

beforeEach(async () => {
  localStorage.clear()
  await loadLocale('en-US')
  const pinia = createPinia()
  setActivePinia(pinia)
  task = useTransRecordStore()
  config = useUserConfigStore()
  config.setSingleChannelIndex(-1)
  task.setChannelMode('dual')
  task.setTransLang(0, 'en-zh')
  Object.assign(task, { currentTaskId: 7, taskStatus: 'running' })
  host = document.createElement('div')
  // A fixed height, so that a few dozen sentences are enough to make a panel scroll.
  host.style.cssText = 'width: 1100px; height: 600px'
  document.body.append(host)
  app = createApp({
    render: () =>
      h(TranslatePanelsContainer, {
        langPairs: task.channelInfoList.map(({ langPair }) => langPair),
        isSingleChannel: task.isSingleChannel,
        ...viewer.value,
      }),
  })
  app.use(pinia).mount(host)
})
afterEach(() => {
  Object.assign(task, { taskStatus: 'idle', currentTaskId: null })
  app.unmount()
  host.remove()
  viewer.value = {}
})

/**
 * Adds a sentence as live results do: the list is changed in place, then the change is marked,
 * then a paint is awaited. The id is the position in the list. Sentences start 10 seconds apart
 * unless the words bring a startTime of their own.
 */
async function say(words: SentenceWords): Promise<void> {
  const id = task.sentenceList.length
  task.sentenceList.push(createSentence(id, { startTime: id * 10_000, ...words }))
  markSentenceChanged(task.sentenceList, task.sentenceList.at(-1)!.key)
  await painted()
}
const panel = (index: number): HTMLElement => host.querySelectorAll<HTMLElement>('.translate-panel')[index]!
const view = (index = 0): HTMLElement => panel(index).querySelector<HTMLElement>('.transcript-viewport')!
/**
 * Two pixels of tolerance, because scrollTop can be a fraction while the two heights are rounded.
 * A view whose text doesn't overflow counts as being at its end.
 */
const isAtEnd = (one = view()): boolean => one.scrollHeight - one.clientHeight - one.scrollTop <= 2
const returnButton = (): HTMLElement | null => panel(0).querySelector('.return-button')

test('speech stands in the panel of its direction, as text and in its own language', async () => {
  expect(panel(0).textContent).toContain('Source Language / Target Language')
  await say({ source: '<img src=x> & more', target: '<b>更多</b>' })
  await say({ pair: 'zh-en', source: '好。', target: 'Good.' })
  await say({ source: 'And then', target: '然后', isFinal: false })

  // The markup in the first sentence must show up as characters. Had it been parsed, an img or b
  // element would be found here.
  expect(host.querySelectorAll('.translate-panel :is(img, b)')).toHaveLength(0)
  expect([...panel(0).querySelectorAll('p')].map((line) => [line.lang, line.dir, line.textContent])).toEqual([
    ['en', 'ltr', '<img src=x> & more'],
    ['zh-CN', 'ltr', '<b>更多</b>'],
    ['en', 'ltr', 'And then'],
    ['zh-CN', 'ltr', '然后'],
  ])
  expect(panel(1).textContent).toContain('Good.')
  const heard = host.querySelectorAll('.hearing')
  // Of the unfinished third sentence, the source alone is marked as being heard; its translation
  // and the finished sentences aren't.
  expect([...heard].map(({ textContent }) => textContent)).toEqual(['And then'])
  expect(getComputedStyle(heard[0]!).fontStyle).toBe('italic')
})

test('a panel follows until the reader scrolls back, and again from the end or by the button', async () => {
  for (let id = 0; id < 30; id++) await say({ target: '安装队已经确认，下周三可以进场。' })
  await expect.poll(isAtEnd).toBe(true)

  // A wheel event made by a script scrolls nothing, so the offset is changed by hand right after
  // it. Together they stand for a reader who scrolls back.
  view().dispatchEvent(new WheelEvent('wheel'))
  view().scrollTop -= 400
  await painted()
  await painted()
  expect(returnButton()).not.toBeNull()
  const top = view().scrollTop
  await say({ target: '还有更多。' })
  // A reader who has scrolled back keeps their place to the pixel while new text arrives below.
  expect(view().scrollTop).toBe(top)

  returnButton()!.click()
  // The button goes away once it is used, so the focus has to move to the text instead of getting
  // lost.
  expect(document.activeElement).toBe(view())
  await expect.poll(isAtEnd).toBe(true)
  await say({ target: '还有更多。' })
  await expect.poll(() => [isAtEnd(), returnButton()]).toEqual([true, null])

  view().dispatchEvent(new WheelEvent('wheel'))
  view().scrollTop -= 300
  await painted()
  // More than the 300 px scrolled back; the browser stops at the end. Arriving there by hand must
  // resume following just as the button does.
  view().scrollTop += 900
  await painted()
  await say({ target: '还有更多。' })
  await expect.poll(() => [isAtEnd(), returnButton()]).toEqual([true, null])
})

test('the way back lies where the lines below it end', async () => {
  config.updatePanelTextDisplayMode(0, 'split')
  const sides: string[] = []
  for (const [pair, target] of [
    ['en-ar', 'إذا بدأ الفريق يوم الأربعاء، فسيكون لدينا أسبوعان كاملان.'],
    ['en-zh', '安装队已经确认，下周三可以进场。'],
  ] as const) {
    task.setTransLang(0, pair)
    for (let id = 0; id < 30; id++) await say({ pair, target })
    view().dispatchEvent(new WheelEvent('wheel'))
    view().scrollTop -= 400
    await expect.poll(returnButton).not.toBeNull()
    const [button, frame] = [returnButton()!, panel(0)].map((one) => one.getBoundingClientRect())
    // Compares the room on either side of the button: with 20 px to the left edge of the panel and
    // 500 px to the right one it counts as left.
    sides.push(button!.left - frame!.left < frame!.right - button!.right ? 'left' : 'right')
    // Back to the end before the next pair, or the second round would start with the button
    // already there.
    returnButton()!.click()
    await expect.poll(returnButton).toBeNull()
  }
  expect(sides).toEqual(['left', 'right'])
})

test('a pair that follows the other panel has its voice checked too', async () => {
  // Watches the second player, although the test sets the pair of the first channel alone: en-ja
  // there turns the other channel into ja-en, and that must lead to exactly one check.
  const check = vi.spyOn(task.getTtsSound(1), 'checkLanguageSupport')
  task.taskStatus = 'idle'
  task.setTransLang(0, 'en-ja')
  await painted()
  expect([task.channelInfoList[1]!.langPair, check.mock.calls.length]).toEqual(['ja-en', 1])
})

test('another display mode starts at the newest text, a new task with an empty panel', async () => {
  for (let id = 0; id < 20; id++) await say({ target: '安装队已经确认，下周三可以进场。' })
  // Moves the view off the end, so that being there after the switch can't be left over from
  // before.
  view().scrollTop = 0
  await painted()
  config.updatePanelTextDisplayMode(0, 'split')
  await painted()
  // A split panel has two viewports, the source first and the target second, and neither may
  // contain text of the other side.
  const [source, target] = panel(0).querySelectorAll<HTMLElement>('.transcript-viewport')
  expect([isAtEnd(source), isAtEnd(target)]).toEqual([true, true])
  expect([source!.querySelector('.target-text'), target!.querySelector('.source-text')]).toEqual([null, null])

  // A new array rather than an emptied one; the placeholder has to come back.
  task.sentenceList = []
  await painted()
  expect(source!.textContent).toContain('Source Language')
})

test('a panel goes on following while the other one stands alone with larger text, and afterwards', async () => {
  for (let id = 0; id < 10; id++) {
    await say({ target: '安装队已经确认，下周三可以进场。' })
    await say({ pair: 'zh-en', target: 'The crew has confirmed that they can be on site next Wednesday.' })
  }
  // Larger text in the first panel alone, so that its lines wrap differently from those of the
  // other.
  config.updatePanelFontSize(0, 32, false)
  for (const choice of ['Single Panel', 'Dual Panel']) {
    await page.getByRole('button', { name: 'More' }).first().click()
    await page.getByRole('button', { name: choice }).click()
    await say({ target: '还有更多。' })
    await say({ pair: 'zh-en', target: 'And more.' })
    // Both views must still exist in single mode, since view(1) is read there too. One that isn't
    // laid out measures 0 throughout and passes, so the round after returning to two panels is
    // what tests it properly.
    await expect.poll(() => [isAtEnd(view(0)), isAtEnd(view(1))], { message: choice }).toEqual([true, true])
  }
})

test('what an empty panel says stays whole and at its beginning in the largest size', async () => {
  config.updatePanelFontSize(0, 160, false)
  await painted()
  await painted()
  const lines = view().querySelector('.transcript-placeholder')!
  // Text that is too tall must not be pushed out above the top edge, where no scrolling could
  // reach it. The widths on the next line are equal when nothing sticks out sideways.
  expect(lines.getBoundingClientRect().top).toBeGreaterThan(view().getBoundingClientRect().top)
  expect(lines.scrollWidth).toBe(lines.clientWidth)
})

test('a long name takes one line, also while its sentence is being heard', async () => {
  vi.spyOn(request, 'get').mockResolvedValue({ profiles: [], overrides: [], deletedSpeakerIds: [] })
  useClientFeatureFlagsStore().speakerDiarizationAvailable = true
  Object.assign(task, { currentTaskId: 10, activeDiarizationEnabled: true })
  task.upsertSpeaker('1')
  task.upsertSpeaker('2')
  // Just the first speaker gets a long name; the second keeps a short one, whose height serves as
  // the measure of one line.
  Object.assign(task.speakers[0]!, { name: 'Anna Müller-Lüdenscheidt von der Einkaufsabteilung' })
  await say({ speaker: '2' })
  await say({ speaker: '1', isFinal: false })
  await expect
    .poll(() => [...view().querySelectorAll('.speaker')].map(({ clientHeight }) => clientHeight))
    .toSatisfy(([short, long]: number[]) => short! > 0 && short === long)
})

test('before the first sentence, a split pane gives up its placeholder for final words too', async () => {
  config.updatePanelTextDisplayMode(0, 'split')
  // Words can arrive in textMap while the list of sentences is still empty. The source has none
  // and keeps its placeholder, the target has final ones and shows them.
  const empty = { transType: '', text: '', temp: '', sentenceEnd: false, beginTime: 0, isPlaying: false }
  task.textMap.set('en-zh', { source: empty, target: { ...empty, text: '你好。' } })
  await painted()
  const [source, target] = panel(0).querySelectorAll('.transcript-viewport')
  expect(source!.textContent).toContain('Source Language')
  expect(target!.textContent).toBe('你好。')

  config.setShowChinesePinyin(true)
  await expect
    .poll(() => [...target!.querySelectorAll('rt')].map((one) => one.textContent))
    .toEqual(['nǐ', 'hǎo'])
})

/** How dark the darkest point of an element is on the screen: 0 is white. */
async function darkest(element: Element): Promise<number> {
  const picture = new Image()
  picture.src = `data:image/png;base64,${await page.screenshot({ element, save: false })}`
  await picture.decode()
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
  context.drawImage(picture, 0, 0)
  // Takes the lowest of all channel values: pure white gives 255 - 255 = 0, a channel of 40 gives
  // 215. Opacity is 255 throughout an opaque picture and so never lowers the result. The values
  // are reduced one by one because there are too many to spread into Math.min.
  return 255 - context.getImageData(0, 0, picture.width, picture.height).data.reduce((a, b) => Math.min(a, b))
}

test('the readings of a new translation stay covered as long as its characters', async () => {
  config.setShowChinesePinyin(true)
  await say({ target: '早。' })
  // Waits until readings can be drawn at all. For the next sentence there is no such wait: its two
  // readings must be there after a single paint.
  await expect.poll(() => view().querySelectorAll('rt')).toHaveLength(1)
  // Long enough to be seen at its beginning.
  host.style.setProperty('--rv-time-base', '10000s')
  const newest = (): Element => [...view().querySelectorAll('.target-text')].at(-1)!

  await say({ target: '你好。' })
  expect(newest().querySelectorAll('rt')).toHaveLength(2)
  // Almost white means that neither characters nor readings can be seen yet, although both are in
  // the page. Readings that were uncovered early would make it dark.
  expect(await darkest(newest())).toBeLessThan(10)
})

test.each([
  {
    reason: 'marked words',
    // The last paragraph but one, so that the selection lies in text that new sentences don't
    // touch.
    hold: async () => document.getSelection()!.selectAllChildren([...view().querySelectorAll('p')].at(-2)!),
    release: async () => document.getSelection()!.removeAllRanges(),
  },
  {
    reason: 'the list of speakers',
    // Names appear some time after the first sentences, so the test waits for one before it opens
    // the list on the newest.
    async hold() {
      const names = () => [...view().querySelectorAll<HTMLElement>('button.speaker')]
      await expect.poll(names).not.toEqual([])
      names().at(-1)!.click()
    },
    release: () => userEvent.keyboard('{Escape}'),
  },
])(
  'the text waits for $reason, and then follows unless the reader scrolled back',
  async ({ hold, release }) => {
    vi.spyOn(request, 'get').mockResolvedValue({ profiles: [], overrides: [], deletedSpeakerIds: [] })
    useClientFeatureFlagsStore().speakerDiarizationAvailable = true
    Object.assign(task, { currentTaskId: 8, activeDiarizationEnabled: true })
    const talk = async (sentences: number): Promise<void> => {
      for (let id = 0; id < sentences; id++) await say({ target: '安装队已经确认，下周三可以进场。' })
    }
    // Enough to overflow the view; without a scrollbar it would count as being at its end whatever
    // happened.
    await talk(30)
    await hold()
    await painted()
    await talk(4)
    // The new lines were added below the view, which stayed where it was.
    expect(isAtEnd()).toBe(false)
    await release()
    await talk(1)
    // Being held isn't the same as having scrolled back: following resumes by itself and no button
    // is offered.
    await expect.poll(() => [isAtEnd(), returnButton()]).toEqual([true, null])

    await hold()
    // The second round scrolls back during the hold. Letting go must then leave the reader where
    // they are, with the button to return.
    view().dispatchEvent(new WheelEvent('wheel'))
    view().scrollTop -= 100
    await painted()
    await release()
    await talk(4)
    expect([isAtEnd(), returnButton() !== null]).toEqual([false, true])
  },
)

test('a panel that cannot stand alone says why', async () => {
  // The second pair isn't the first one reversed, as zh-en would be, and this is what the tooltip
  // has to explain.
  task.channelInfoList = ['en-zh', 'ja-ko'].map((langPair) => ({ langPair, hide: false }))
  await page.getByRole('button', { name: 'More' }).first().click()
  await userEvent.hover(page.getByRole('button', { name: 'Single Panel' }))
  await expect.poll(() => document.querySelector('[role=tooltip]')?.textContent).toContain('not reciprocal')
})

test('a name that is being typed outlives a pause', async () => {
  const get = vi
    .spyOn(request, 'get')
    .mockResolvedValue({ profiles: [], overrides: [], deletedSpeakerIds: [] })
  useClientFeatureFlagsStore().speakerDiarizationAvailable = true
  Object.assign(task, { currentTaskId: 9, activeDiarizationEnabled: true })
  task.upsertSpeaker('1')
  for (let id = 0; id < 2; id++) await say({ target: '好。', speaker: '1' })
  const chip = page.getByRole('button', { name: 'Speaker 1' })
  await chip.click()
  await page.getByRole('button', { name: 'Rename' }).click()
  await userEvent.keyboard('Om')

  // From here on a request for the speakers gets no answer, so the name field has to survive the
  // change of status without fresh data.
  get.mockReturnValue(new Promise(() => {}))
  for (const taskStatus of ['pausing', 'paused']) {
    Object.assign(task, { taskStatus })
    await painted()
  }
  await userEvent.keyboard('ar')
  // The letters typed before and after the pause stand together, which shows that the field kept
  // both its content and the focus.
  await expect.element(page.getByRole('textbox', { name: 'Rename' })).toHaveValue('Omar')
  await userEvent.keyboard('{Escape}{Escape}')
  // With the field closed, the paused transcript no longer offers the name as a button.
  await expect.element(chip).not.toBeInTheDocument()
})

async function openPicker(): Promise<void> {
  // Languages are picked while no task runs, so the one from the setup is ended first.
  Object.assign(task, { taskStatus: 'idle', currentTaskId: null })
  await page.getByRole('button', { name: 'EN ZH' }).click()
}

test('a mode comes back with the model that was chosen for it', async () => {
  await openPicker()
  // The order matters: one model is chosen for the two-way mode, then another for one way. Going
  // back through the dialog must bring the first one again.
  task.setSelectedModel('1.1B2', { markUserSelection: true, translationMode: 'native' })
  task.setLocalTranslationMode('one_way')
  const choice = { langPair: 'en-zh', translationMode: 'native', markUserSelection: true } as const
  // If this choice were refused, the model would never have changed and the last check would pass
  // without proving anything.
  expect(task.setOneWayModeSelection({ ...choice, selectedModel: '1.1' })).toBe(true)
  await painted()
  await page.getByRole('button', { name: 'Two way' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  expect(task.selectedModel).toBe('1.1B2')
})

test('languages are chosen with a few keys', async () => {
  await openPicker()
  const focused = (): string => document.activeElement!.getAttribute('title') ?? ''
  // A known starting point, from which one Tab must lead to the chosen language of the first list.
  page.getByRole('button', { name: 'Multilingual' }).element().focus()
  await userEvent.keyboard('{Tab}')
  expect(focused()).toBe('English en')
  await userEvent.keyboard('{End}')
  const last = focused()
  await userEvent.keyboard('{ArrowUp}')
  expect(focused()).not.toBe(last)
  // The first press returns to the last language and the second has to stay there, so the list
  // doesn't wrap round.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect(focused()).toBe(last)
  // Letters jump to a language by the beginning of its name. One Tab then leaves the whole list,
  // and the focus lands on the chosen language of the second.
  await userEvent.keyboard('{Home}germ{Tab}')
  expect(focused()).toBe('Chinese zh')
  await userEvent.keyboard('jap {Tab}{Tab}{Enter}')
  expect(task.channelInfoList[0]!.langPair).toBe('de-ja')
})

/** Collects what a screen reader is given to say. */
function listen(): { heard: string[]; observer: MutationObserver } {
  const heard: string[] = []
  // Text nodes have no closest, so their parent is asked. The nearest live region decides, and one
  // that is switched off with aria-live=off doesn't count.
  const isLive = (node: Node): boolean =>
    (node instanceof Element ? node : node.parentElement)
      ?.closest('[aria-live], [role=log], [role=status]')
      ?.matches(':not([aria-live=off])') === true
  const observer = new MutationObserver((records) => {
    // For added nodes the nodes themselves count, for changed text the text node. Removed nodes
    // are left out, as nothing is read when text goes away.
    const changed = records.flatMap(({ type, target, addedNodes }) =>
      type === 'childList' ? [...addedNodes] : [target],
    )
    // An empty text becomes an empty array, which flatMap drops.
    heard.push(...changed.filter(isLive).flatMap(({ textContent }) => textContent || []))
  })
  observer.observe(host, { childList: true, subtree: true, characterData: true })
  return { heard, observer }
}

test('a screen reader hears each sentence once, when it stands, in the language of the interface', async () => {
  const { heard, observer } = listen()
  const settle = (sentence: number, side: 'source' | 'target', text: string): Promise<void> => {
    const record = task.sentenceList[sentence]!
    Object.assign(record[side]!, { text, sentenceEnd: true })
    markSentenceChanged(task.sentenceList, record.key)
    return painted()
  }

  await say({ source: 'Good', target: '早', isFinal: false })
  // The live region must be in the page before the sentence is finished; its text is then a change
  // within the region that the observer can collect.
  await expect.poll(() => panel(0).querySelector('[aria-live=polite]')).not.toBeNull()
  await settle(0, 'source', 'Good morning.')
  await settle(0, 'target', '早上好。')
  // A correction after the sentence was read out. It must not be read a second time, so it is
  // missing from the expected list.
  await settle(0, 'source', 'Good morning, all.')
  await say({ pair: 'zh-en', source: '好。', target: 'Fi', isFinal: false })
  await expect.poll(() => panel(1).querySelector('[aria-live=polite]')).not.toBeNull()
  await settle(1, 'source', '好。')
  await settle(1, 'target', 'Fine.')
  // Each switch rebuilds what the panel shows, and none of them may have old sentences read again.
  for (const mode of ['split', 'translation-only', 'mixed'] as const) {
    config.updatePanelTextDisplayMode(0, mode)
    await painted()
  }
  await say({ source: 'We begin.', target: '我们开始。' })
  // While the player of this channel speaks the translation, a screen reader would talk over it,
  // so the next sentence stays out of the list.
  task.getTtsSound(1).setTtsOptions({ enabled: true })
  await say({ pair: 'zh-en', source: '再见。', target: 'This is spoken aloud.' })
  task.getTtsSound(1).setTtsOptions({ enabled: false })
  await say({ source: 'We end.', target: '我们结束。' })
  observer.disconnect()
  // The first panel contributes its source and the second its target, since these are the English
  // sides. The Chinese ones are never announced.
  expect(heard).toEqual(['Good morning.', 'Fine.', 'We begin.', 'We end.'])
})

test('a screen reader says to a viewer what their own player keeps silent', async () => {
  // Holds just the two fields that this test needs, hence the cast below.
  const player = reactive({ isAudible: true, currentPlayingSentenceKeys: [] })
  viewer.value = {
    langPairs: ['zh-en', ''],
    isSingleChannel: true,
    singleChannelIndex: 0,
    viewerReadonly: true,
    viewerTtsEnabled: true,
    viewerTtsPlaybackController: player as unknown as ViewerPlaybackController,
    viewerSelectedTargetLang: 'en',
  }
  // Said before listening starts, so that the region exists and this sentence isn't collected.
  await say({ pair: 'zh-en', source: '早。', target: 'Good morning.' })
  await expect.poll(() => panel(0).querySelector('[aria-live=polite]')).not.toBeNull()
  const { heard, observer } = listen()
  // Silences the player of the task, which must make no difference: the viewer's own player is
  // still audible, so the next sentence isn't announced.
  task.getTtsSound(0).setTtsOptions({ volume: 0 })
  await say({ pair: 'zh-en', source: '好。', target: 'This is spoken aloud.' })
  task.getTtsSound(0).setTtsOptions({ volume: 1 })
  // Now the reverse, with the task's player at full volume and the viewer's own one silent, and
  // the sentence is announced.
  player.isAudible = false
  await say({ pair: 'zh-en', source: '再见。', target: 'This is not.' })
  observer.disconnect()
  expect(heard).toEqual(['This is not.'])
})
