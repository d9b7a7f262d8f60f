/** What is fixed when the shell is built. */

export const BUILD_ENVIRONMENTS = [
  'development',
  'dev',
  'test',
  'test-global',
  'pre-cn',
  'pre-global',
  'production',
] as const
export type BuildEnvironment = (typeof BUILD_ENVIRONMENTS)[number]

const SWITCHABLE: readonly BuildEnvironment[] = ['development', 'dev', 'test']

/** A switchable build can be moved between the dev and the test stage. All others are releases. */
export const isSwitchable = (environment: BuildEnvironment): boolean => SWITCHABLE.includes(environment)

export const PLACEHOLDER_DOMAIN = 'rovuze.example'

export type BuildVariables = Record<string, string | undefined>
export type BuildSettings = ReturnType<typeof resolveBuildSettings>

export function resolveBuildSettings(environment: BuildEnvironment, variables: BuildVariables) {
  const domain = variables.VITE_SERVICE_DOMAIN || PLACEHOLDER_DOMAIN
  return {
    environment,
    appId: variables.ROVUZE_APP_ID || `${domain.split('.').toReversed().join('.')}.desktop`,
    attributionOrigin: variables.ROVUZE_ATTRIBUTION_ORIGIN || 'https://events.appsflyer.com',
    /** Where each stage serves the client. */
    appUrls: {
      local: variables.ROVUZE_APP_URL_LOCAL || 'http://127.0.0.1:8000',
      dev: variables.ROVUZE_APP_URL_DEV || `https://app-dev.${domain}`,
      test: variables.ROVUZE_APP_URL_TEST || `https://app-test.${domain}`,
      'test-global': variables.ROVUZE_APP_URL_TEST_GLOBAL || `https://app-test.${domain}/global`,
      'pre-cn': variables.ROVUZE_APP_URL_PRE_CN || `https://app-pre-cn.${domain}`,
      'pre-global': variables.ROVUZE_APP_URL_PRE_GLOBAL || `https://app-pre.${domain}`,
      production: variables.VITE_WEB_APP_ORIGIN || `https://app.${domain}`,
    },
  }
}

/** The stage whose client a build opens until it is switched. */
export const ownAppUrl = ({ environment, appUrls }: BuildSettings): string =>
  appUrls[environment === 'development' ? 'local' : environment]
