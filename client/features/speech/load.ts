/** The area loads in two steps: catalogue and controllers after the first screen, the players when wanted. */
import { retryLoading } from '@/core/retryLoading'
import { withAllTexts } from '@/locales'
import type { createTtsSound as createPlayer } from './player/createTtsSound'

type CreateTtsSound = typeof createPlayer

let connecting: Promise<void> | undefined
let loadingPlayers: Promise<CreateTtsSound> | undefined

export function connectSpeech(): Promise<void> {
  connecting ??= retryLoading('speech', () => withAllTexts(() => import('./connect'))).then(
    ({ connectControllers }) => connectControllers(() => void loadTtsSound()),
  )
  return connecting
}

/** For a page that builds a player of its own. Tries until the script is there. */
export function loadTtsSound(): Promise<CreateTtsSound> {
  loadingPlayers ??= retryLoading('the speech players', () =>
    withAllTexts(() => import('./player/connect')),
  ).then(({ connectPlayers }) => connectPlayers())
  return loadingPlayers
}

/**
 * Resolves when the task's players and controllers are the real ones. Switching speech on and changing
 * options needn't wait for it; a control that shows the resolved voice or works the clone does.
 */
export async function ensureSpeechLoaded(): Promise<void> {
  await Promise.all([connectSpeech(), loadTtsSound()])
}
