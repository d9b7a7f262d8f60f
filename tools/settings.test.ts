/*
 * Checks the content policy made from a build's settings, and that .env.example keeps step with
 * the sources. Both tables pass settings to contentPolicy and look for one complete directive
 * among its parts, so a missing, extra or reordered origin fails.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { contentPolicy, type BuildSettings } from './contentPolicy'

it.each<[BuildSettings, string]>([
  [{}, ''],
  [{ VITE_POSTHOG_SDK_URL: 'https://cdn.test/a.js' }, ''],
  [{ VITE_POSTHOG_KEY: 'k', VITE_POSTHOG_SDK_URL: 'https://cdn.test/a.js?x=1' }, ' https://cdn.test'],
  [{ VITE_POSTHOG_KEY: 'k', VITE_POSTHOG_SDK_URL: '/vendor/a.js' }, ''],
  [
    { VITE_APPLE_SERVICE_ID: 'a', VITE_SCRIPT_HOSTS: ' https://x.test ' },
    ' https://appleid.cdn-apple.com https://x.test',
  ],
  [
    { VITE_ARMS_APP_ID_CN: 'a', VITE_APPSFLYER_WEB_APP_ID: 'b', VITE_GOOGLE_TAG_MEASUREMENT_ID: 'G-1' },
    ' https://websdk.appsflyer.com https://www.googletagmanager.com https://sdk.rum.aliyuncs.com',
  ],
])('a build with %j runs scripts of its own origin and "%s"', (settings, origins) => {
  // The split gives whole directives and toContain wants an equal one, so an empty second column
  // means that 'self' stands alone.
  expect(contentPolicy(settings).split('; ')).toContain(`script-src 'self'${origins}`)
})

it.each<[BuildSettings, string]>([
  [{}, 'https://*.rovuze.example'],
  [
    {
      VITE_SERVICE_DOMAIN: 'corp.test',
      VITE_API_BASE_URL: 'https://api.other.test/v1',
      VITE_IMAGE_HOSTS: 'https://logos.test',
    },
    'https://*.corp.test https://api.other.test https://logos.test',
  ],
])('a build with %j shows pictures of its own origin, of the page itself and of %s', (settings, origins) => {
  expect(contentPolicy(settings).split('; ')).toContain(`img-src 'self' data: blob: ${origins}`)
})

const settingsIn = (file: string): string[] => readFileSync(file, 'utf8').match(/\bVITE_[A-Z_]+/g) ?? []

it('.env.example lists exactly the settings that a build reads', () => {
  // Test files are dropped by the lookbehind, or the names in the tables above would count as read
  // by a build.
  const sources = ['client', 'src', 'tools']
    .flatMap((folder) =>
      readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
    )
    .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file))
  // Sets ignore order and repeats, and a name found on one side only fails.
  expect(new Set(settingsIn('.env.example'))).toEqual(new Set(sources.flatMap(settingsIn)))
})
