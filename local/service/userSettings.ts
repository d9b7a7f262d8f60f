/** What users have chosen for themselves. The assistant's settings stand in `keywords.ts`. */
import type { UserSettings } from '../../src/shared/service/account'
import type { World } from './world'

export const settingsOf = (world: World, userId: string): UserSettings =>
  world.area(`settings of ${userId}`, () => ({ aiRecordTitlesEnabled: true }))

const titleSwitches = (world: World, userId: string): { at: number; isOn: boolean }[] =>
  world.area(`title switches of ${userId}`, () => [])

export function changeSettings(world: World, userId: string, changes: UserSettings): void {
  const settings = Object.assign(settingsOf(world, userId), changes)
  titleSwitches(world, userId).push({ at: Date.now(), isOn: settings.aiRecordTitlesEnabled !== false })
}

/** By the switch as it stood when the meeting ended: records keep the titles that they have. */
export const wantsTitle = (world: World, userId: string, endedAt: number): boolean =>
  titleSwitches(world, userId).findLast(({ at }) => at <= endedAt)?.isOn ?? true
