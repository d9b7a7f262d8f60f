/*
 * Checks that the manual's path follows locale and shell while the video's duration follows the
 * region alone, with one row for the special path of zh-TW.
 */
import { expect, it } from 'vitest'
import { getTutorialLinks } from './tutorialLinks'

it.each([
  ['en-US', false, false, '/docs/quickstart-desktop/', '1:09'],
  ['zh-TW', false, true, '/zh_tw/docs/mobile-quickstart/', '1:09'],
  ['zh-CN', true, false, '/zh/docs/quickstart-desktop/', '0:55'],
])('finds the manual and the video for %s', (locale, isChina, isPhoneShell, path, duration) => {
  const { manual, video } = getTutorialLinks(locale, isChina, isPhoneShell).translation
  expect([new URL(manual!).pathname, video?.duration]).toEqual([path, duration])
})
