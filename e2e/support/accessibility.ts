import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'

const RULES: axe.RuleObject = {
  // Off by default. People who steer by voice say the words that they see.
  'label-content-name-mismatch': { enabled: true },
  // The zoom is fixed on purpose: the transcript has a text size of its own.
  'meta-viewport': { enabled: false },
  'meta-viewport-large': { enabled: false },
}

/** The language that is chosen on the picker's other side is faint on purpose. */
const FAINT_ON_PURPOSE = '.language-row.is-dimmed'

/** The rule's own list, tooltips and menus: like dialogs they are reached from their trigger, not by landmarks. */
const OUTSIDE_LANDMARKS = 'dialog, [role=dialog], [role=alertdialog], svg, [role=tooltip], [role=menu]'

/** Something that fades in has no contrast yet. Loops (spinner, caret) never end and are not waited for. */
async function waitForTransitions(page: Page): Promise<void> {
  await page.waitForFunction(
    () =>
      !document.querySelector('[class*="-enter-from"], [class*="-leave-from"]') &&
      document
        .getAnimations()
        .every((one) => one.playState !== 'running' || one.effect?.getTiming().iterations === Infinity),
  )
}

/** One line for each element that breaks a rule of axe-core. */
export async function findAccessibilityFaults(page: Page): Promise<string[]> {
  // The page's content policy refuses a script tag, but not what the debugger evaluates.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  await waitForTransitions(page)
  return page.evaluate(
    async ({ rules, faint, floating }) => {
      const checker = (window as unknown as { axe: typeof axe }).axe
      checker.configure({ checks: [{ id: 'region', options: { regionMatcher: floating } }] })
      const { violations } = await checker.run(document, {
        rules,
        elementRef: true,
        resultTypes: ['violations'],
      })
      return violations.flatMap(({ id, nodes }) =>
        nodes
          .filter(({ element }) => id !== 'color-contrast' || !element?.closest(faint))
          .map(({ target, html, failureSummary = '' }) =>
            `${id} at ${target.join(' ')}: ${html.slice(0, 160)} ${failureSummary}`.replace(/\s+/g, ' '),
          ),
      )
    },
    { rules: RULES, faint: FAINT_ON_PURPOSE, floating: OUTSIDE_LANDMARKS },
  )
}

/** Checks all that the page shows now. A transition may begin during a check, so only a fault that stays counts. */
export async function expectAccessible(page: Page, screen = 'this screen'): Promise<void> {
  let faults = await findAccessibilityFaults(page)
  for (let again = 0; again < 2 && faults.length > 0; again++) {
    faults = await findAccessibilityFaults(page)
  }
  expect(faults, `accessibility of ${screen}`).toEqual([])
}
