import { afterEach, beforeEach, expect, it } from 'vitest'
import { allOrganisations, removeMember } from '../local/service/organisation/model'
import { button, openOrganisationStage, type OrganisationStage } from './support/organisation'

let stage: OrganisationStage
beforeEach(async () => {
  stage = await openOrganisationStage()
})
afterEach(() => stage.close())
const log = (...a: unknown[]) => process.stderr.write(`LOOK ${JSON.stringify(a)}\n`)

it('looks', { timeout: 300_000, retry: 0 }, async () => {
  const page = await stage.arrive('tomas@northlight.example')
  const shot = async (name: string, wait = 700) => {
    await page.waitForTimeout(wait)
    await page.screenshot({ path: `/tmp/org-look/${name}.png` })
  }
  await page.addInitScript(() => {
    const seen: string[] = ((window as any).seen = [])
    new MutationObserver((all) => {
      for (const { addedNodes } of all)
        for (const node of addedNodes)
          if (node instanceof HTMLElement && node.matches('.el-message')) seen.push(node.innerText)
    }).observe(document, { childList: true, subtree: true })
  })
  await stage.visit(page, 'dashboard')
  for (const wait of [300, 300, 300, 300, 600, 1000]) {
    await page.waitForTimeout(wait)
    log(await page.evaluate(() => [performance.now() | 0, document.querySelectorAll('.ledger tbody tr').length, [...document.querySelectorAll('.ledger tbody tr')].map((r) => getComputedStyle(r).opacity).join()]))
  }
  await page.locator('.savings-card').hover()
  await shot('savings')
  await page.mouse.move(900, 400)
  await shot('savings-hover')
  // Another window of the same profile goes to the personal workspace.
  const other = await page.context().newPage()
  await other.goto(`${stage.client.url}/global`)
  await button(other, 'Profile').click()
  await other.waitForTimeout(1500)
  await other.screenshot({ path: '/tmp/org-look/other.png' })
  // Removed meanwhile.
  const organisation = allOrganisations(stage.service.world)[0]!
  removeMember(organisation, organisation.members.find(({ target }) => target.startsWith('tomas'))!)
  await page.bringToFront()
  await page.locator('[data-org-tab=members]').click()
  await page.waitForTimeout(2500)
  await shot('removed')
  log('toasts', page.url(), await page.evaluate(() => (window as any).seen))
  expect(1).toBe(1)
})
