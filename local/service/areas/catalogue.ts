import type { Routes } from '../http'

const CATALOGUE_NOT_READY = 2020

/** The client carries its own catalogues: "not ready" is an answer that it must live with. */
export function catalogueRoutes(): Routes {
  return {
    'GET /client_feature_flags': () => ({
      data: { speakerDiarizationAvailable: true, windowsVirtualMicAvailable: false },
    }),
    'GET /tts/catalog': () => ({ code: CATALOGUE_NOT_READY, msg: 'The voice catalogue is not ready' }),
    'GET /notification/active': () => ({ data: [] }),
    'POST /appVersion/checkUpdate': () => ({}),
  }
}
