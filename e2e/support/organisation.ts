import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { comeBack } from './journey'
import { openStage, openVisitor, type Stage, type Visitor, type VisitorOptions } from './stage'

/** For the people of an organisation, each in a browser of their own. Closing it tells of errors in any of them. */
export interface OrganisationStage extends Stage {
  openWindow(path: string, options?: VisitorOptions): Promise<Page>
  /** Somebody comes back who has signed in before. */
  arrive(address: string, options?: VisitorOptions): Promise<Page>
  /** Opens a tab of the administration by its address. */
  visit(page: Page, tab: string, region?: 'global' | 'cn'): Promise<void>
}

export async function openOrganisationStage(): Promise<OrganisationStage> {
  const stage = await openStage()
  const visitors: Visitor[] = []

  async function openPage(options?: VisitorOptions): Promise<Page> {
    const visitor = await openVisitor(stage, options)
    visitors.push(visitor)
    return visitor.page
  }

  return {
    ...stage,
    async openWindow(path, options) {
      const page = await openPage(options)
      await page.goto(stage.client.url + path)
      return page
    },
    async arrive(address, options) {
      const page = await openPage(options)
      await comeBack(page, stage, { address })
      return page
    },
    async visit(page, tab, region = 'global') {
      await page.goto(`${stage.client.url}/${region}/organization?tab=${tab}`)
    },
    async close() {
      await Promise.all(visitors.map((visitor) => visitor.close()))
      await stage.close()
      expect(visitors.flatMap(({ problems }) => problems)).toEqual([])
    },
  }
}
