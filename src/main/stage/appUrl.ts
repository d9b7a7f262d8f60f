/** Which address a shell loads, and which stage an address belongs to. */
import type { BuildEnvironment } from '@shared/desktop/buildSettings'
import type { SwitchableStage } from '@shared/desktop/stage'
import { APP_URLS } from './build'

/**
 * The only two stages that a user can switch to; anything else, including a value that is no
 * string, fails the test.
 */
export const isSwitchableStage = (stage: unknown): stage is SwitchableStage =>
  stage === 'dev' || stage === 'test'

/**
 * The override counts only in development, dev and test builds. For example, a dev build with the
 * override "test" loads the test address, and without one its own; a pre-cn build ignores the
 * override.
 */
export function resolveAppUrl(environment: BuildEnvironment, override: SwitchableStage | null): string {
  switch (environment) {
    case 'test-global':
    case 'pre-cn':
    case 'pre-global':
      return APP_URLS[environment]
    case 'development':
      // A development build without an override uses the local address, which is no switchable
      // stage itself.
      return APP_URLS[override ?? 'local']
    case 'dev':
    case 'test':
      return APP_URLS[override ?? environment]
    // Whatever is not listed above ends at production, so a new environment needs its own case to
    // load anything else.
    default:
      return APP_URLS.production
  }
}

/**
 * Looks for the hostname in the whole address, so a different path or added query keys do not
 * hinder a match.
 */
const hasHostOf = (address: string, stage: keyof typeof APP_URLS): boolean =>
  address.includes(new URL(APP_URLS[stage]).hostname)

export function stageOfAppUrl(address: string): string {
  // The test-global address is reported as plain "test". These three comparisons are exact, so an
  // address with an added query would not match them.
  if (address === APP_URLS['test-global']) return 'test'
  if (address === APP_URLS['pre-cn']) return 'pre-cn'
  if (address === APP_URLS['pre-global']) return 'pre-global'
  // The first match wins, in the order local, dev, test; an address that matches none is called
  // production.
  return (['local', 'dev', 'test'] as const).find((stage) => hasHostOf(address, stage)) ?? 'production'
}

/**
 * Toggles between two stages: dev leads to test, and everything else, local included, leads to
 * dev.
 */
export const nextSwitchStage = (address: string): SwitchableStage =>
  hasHostOf(address, 'dev') ? 'test' : 'dev'

export const isLocalAppUrl = (address: string): boolean => address === APP_URLS.local

/** The address with some keys of its query set; a key that is there already gets the new value. */
export function withQuery(address: string, values: Record<string, string | number>): string {
  const url = new URL(address)
  for (const [key, value] of Object.entries(values)) url.searchParams.set(key, String(value))
  return url.href
}

/**
 * Parsing is tried first because the URL constructor throws on a bad address. The null equals no
 * origin string, so comparisons with it simply fail.
 */
export const originOf = (address: string): string | null =>
  URL.canParse(address) ? new URL(address).origin : null
