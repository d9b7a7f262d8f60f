/** Brings the pieces of the panel in one after another. Each piece carries its own delay as a mark. */

const SIDEBAR_TIME_FACTOR = 1.5
const CONTENT_TIME_FACTOR = 1.7
const CLOSING_REFERENCE_MS = 360
const TITLE_DELAY_MS = 110
/** Without a sidebar to wait for, the page begins earlier. */
const HEAD_START_MS = 90

const SIDEBAR_TIMING = { duration: 285, easing: 'cubic-bezier(0.16, 1, 0.3, 1)' }
const CONTENT_TIMING = { duration: 260, easing: 'cubic-bezier(0.25, 0.1, 0.25, 1)' }
const BACKGROUND_TIMING = { duration: 255, delay: 52.5, easing: 'cubic-bezier(0.2, 0.7, 0.2, 1)' }
const FADE = { opacity: [0, 1] }
const SLIDE_IN = { ...FADE, transform: ['translateX(-13px)', 'none'] }

const isRendered = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement && element.getClientRects().length > 0

const findRendered = (root: HTMLElement, selector: string): HTMLElement[] =>
  [...root.querySelectorAll(selector)].filter(isRendered)

function play(
  element: Element | null,
  frames: PropertyIndexedKeyframes,
  timing: KeyframeAnimationOptions,
  signal: AbortSignal,
): void {
  const animation = element?.animate(frames, { ...timing, fill: 'backwards', id: 'settings-reveal' })
  signal.addEventListener('abort', () => animation?.cancel())
}

/** What came in last leaves first. */
function markForClosing(element: HTMLElement, delay: number): void {
  element.dataset.settingsClosing = ''
  element.style.setProperty('--settings-closing-delay', `${Math.max(0, CLOSING_REFERENCE_MS - delay) / 2}ms`)
}

export function revealSidebar(panel: HTMLElement, signal: AbortSignal): void {
  const pieces = findRendered(panel, '[data-settings-sidebar-delay]')
  const background = panel.querySelector('.settings-side-background')
  play(background, { transform: ['scaleX(0)', 'none'] }, BACKGROUND_TIMING, signal)
  for (const piece of pieces) {
    const delay = Number(piece.dataset.settingsSidebarDelay)
    play(piece, SLIDE_IN, { ...SIDEBAR_TIMING, delay: delay * SIDEBAR_TIME_FACTOR }, signal)
    markForClosing(piece, delay)
  }
}

function childSpacing(count: number, isList: boolean): number {
  const [widest, whole] = isList ? [20, 120] : [32, 64]
  return Math.min(widest, whole / Math.max(1, count - 1))
}

/** Goes on until the signal ends it, so that blocks which load later are revealed as they appear. */
export function revealContent(panel: HTMLElement, isDesktop: boolean, signal: AbortSignal): void {
  const content = panel.querySelector<HTMLElement>('[data-settings-content]')
  if (!content) return
  const startedAt = performance.now()
  const revealed = new WeakSet<Element>()

  function reveal(element: HTMLElement, delay: number, slides: boolean): void {
    play(element, slides ? SLIDE_IN : FADE, { ...CONTENT_TIMING, delay: delay * CONTENT_TIME_FACTOR }, signal)
    if (slides) markForClosing(element, delay)
  }

  function revealBlock(block: HTMLElement, children: HTMLElement[], delay: number): void {
    revealed.add(block)
    if (!block.hasAttribute('data-settings-motion-group')) return reveal(block, delay, isDesktop)
    const isList = block.hasAttribute('data-settings-motion-list')
    const spacing = childSpacing(children.length, isList)
    for (const [index, child] of children.entries())
      reveal(child, delay + index * spacing, isDesktop && !isList)
  }

  const markOf = (block: HTMLElement): number => Number(block.dataset.settingsMotionDelay)
  const revealNewBlocks = (): void => {
    // Whether a block is rendered is asked last: that lays the page out.
    const blocks = [...content.querySelectorAll('[data-settings-motion-delay]')]
      .filter((block) => !revealed.has(block))
      .filter(isRendered)
    const passed = (performance.now() - startedAt) / CONTENT_TIME_FACTOR + (isDesktop ? 0 : HEAD_START_MS)
    const base = Math.min(passed, ...blocks.map(markOf))
    // All is measured before anything moves: each measurement after a change would lay the page out again.
    const children = blocks.map((block) => [...block.children].filter(isRendered))
    for (const [at, block] of blocks.entries()) revealBlock(block, children[at]!, markOf(block) - base)
  }

  revealNewBlocks()
  const title = panel.querySelector<HTMLElement>('[data-settings-title]')
  if (isDesktop && title) reveal(title, TITLE_DELAY_MS, true)
  const observer = new MutationObserver(revealNewBlocks)
  observer.observe(content, { childList: true, subtree: true })
  signal.addEventListener('abort', () => observer.disconnect())
}
