/** The area loads in two steps: catalogue and controllers after the first screen, the players when wanted. */
import { connectPort } from '@/core/port'
import { retryLoading } from '@/core/retryLoading'
import { withAllTexts } from '@/locales'
import { speechPort } from '@/realtime/task'

type CreateTtsSound = typeof import('./player/createTtsSound').createTtsSound

let connecting: Promise<void> | undefined
let loadingPlayers: Promise<CreateTtsSound> | undefined

const load = <Loaded>(what: string, script: () => Promise<Loaded>): Promise<Loaded> =>
  retryLoading(what, () => withAllTexts(script))

export function connectSpeech(): Promise<void> {
  connecting ??= load('speech', () => import('./connect')).then(({ connectControllers }) =>
    connectControllers(() => void loadTtsSound()),
  )
  return connecting
}

/** For a page that builds a player of its own. Tries until the script is there. */
export function loadTtsSound(): Promise<CreateTtsSound> {
  loadingPlayers ??= load('the speech players', () => import('./player/createTtsSound')).then(
    ({ createTtsSound }) => {
      connectPort(speechPort, { createTtsSound })
      return createTtsSound
    },
  )
  return loadingPlayers
}

/**
 * Resolves when the task's players and controllers are the real ones. Switching speech on and changing
 * options needn't wait for it; a control that shows the resolved voice or works the clone does.
 */
export async function ensureSpeechLoaded(): Promise<void> {
  await Promise.all([connectSpeech(), loadTtsSound()])
}
