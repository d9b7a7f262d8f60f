/**
 * What is fixed when the shell is built. The bundler puts the builder's variables in the place of these
 * names, so nothing in a user's surroundings can send a finished build elsewhere.
 */
export type BuildEnvironment =
  | 'development'
  | 'dev'
  | 'test'
  | 'test-global'
  | 'pre-cn'
  | 'pre-global'
  | 'production'

export const buildEnvironment = (process.env.ROVUZE_BUILD_ENVIRONMENT || 'production') as BuildEnvironment

const domain = process.env.VITE_SERVICE_DOMAIN || 'rovuze.example'

/** Where each stage serves the client. */
export const APP_URLS = {
  local: process.env.ROVUZE_APP_URL_LOCAL || 'http://127.0.0.1:8000',
  dev: process.env.ROVUZE_APP_URL_DEV || `https://app-dev.${domain}`,
  test: process.env.ROVUZE_APP_URL_TEST || `https://app-test.${domain}`,
  'test-global': process.env.ROVUZE_APP_URL_TEST_GLOBAL || `https://app-test.${domain}/global`,
  'pre-cn': process.env.ROVUZE_APP_URL_PRE_CN || `https://app-pre-cn.${domain}`,
  'pre-global': process.env.ROVUZE_APP_URL_PRE_GLOBAL || `https://app-pre.${domain}`,
  production: process.env.VITE_WEB_APP_ORIGIN || `https://app.${domain}`,
} as const
