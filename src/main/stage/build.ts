/**
 * What is fixed when the shell is built. The bundler puts the settings in the place of this variable, so
 * nothing in a user's surroundings can send a finished build elsewhere.
 */
import { type BuildSettings, resolveBuildSettings } from '@shared/desktop/buildSettings'

const fixed = process.env.ROVUZE_BUILD_SETTINGS

export const {
  environment: buildEnvironment,
  appId: APP_ID,
  appUrls: APP_URLS,
  attributionOrigin: ATTRIBUTION_ORIGIN,
} = fixed ? (JSON.parse(fixed) as BuildSettings) : resolveBuildSettings('production', {})
