/** The computer's own sound, captured together with a screen. */
import { app, desktopCapturer, session } from 'electron'
import type { SystemAudioConstraints } from '@shared/desktop/system'
import { SHELL_CALL } from '@shared/shellCalls'
import type { Shell } from '../shell'

/** Engine features that give a screen capture the system's sound where it isn't the rule yet. */
const LOOPBACK_FEATURES = [
  'MacLoopbackAudioForScreenShare',
  'MacSckSystemAudioLoopbackOverride',
  'PulseaudioLoopbackForScreenShare',
]

/**
 * Builds constraints for the page to capture with; nothing is captured here. Sound and picture
 * name the same source, the first screen or window that is listed.
 */
async function systemAudioConstraints(): Promise<SystemAudioConstraints> {
  // A thumbnail size of zero spares Electron from rendering previews that nobody reads.
  const [source] = await desktopCapturer.getSources({
    types: ['screen', 'window'],
    thumbnailSize: { width: 0, height: 0 },
  })
  if (!source) throw new Error('没有找到可用的系统音频源')
  const capture = { chromeMediaSource: 'desktop', chromeMediaSourceId: source.id } as const
  // Equal minimum and maximum values pin the picture to 1280 by 720.
  const size = { minWidth: 1280, maxWidth: 1280, minHeight: 720, maxHeight: 720 }
  return { audio: { mandatory: capture }, video: { mandatory: { ...capture, ...size } } }
}

/**
 * Fails with one of two errors: the listing itself failed, with the cause attached, or it
 * succeeded but held no screen.
 */
async function firstScreen(): Promise<Electron.DesktopCapturerSource> {
  const sources = await desktopCapturer.getSources({ types: ['screen'] }).catch((error: unknown) => {
    throw new Error('Failed to get sources for system audio loopback capture.', { cause: error })
  })
  if (!sources[0]) throw new Error('No sources found for system audio loopback capture.')
  return sources[0]
}

export function serveSystemSound({ channels, stage }: Shell): void {
  // Chromium reads its switches at start, so this must run before the app is ready, which is why
  // it stands in the installation and not in a channel.
  app.commandLine.appendSwitch('enable-features', LOOPBACK_FEATURES.join(','))

  channels.answer(SHELL_CALL.GET_SYSTEM_AUDIO, systemAudioConstraints, { failure: '获取系统音频失败:' })

  // Installs a handler for the whole default session. It stays until the disabling call sets it to
  // null, and enabling twice merely replaces it.
  channels.answer(SHELL_CALL.ENABLE_LOOPBACK_AUDIO, () =>
    session.defaultSession.setDisplayMediaRequestHandler(({ securityOrigin }, answer) => {
      // The stage is asked at each request, so after a stage switch the new origin counts without
      // enabling again.
      if (!stage.isAppOrigin(securityOrigin)) return answer(null)
      // Both outcomes call answer, since a request that gets no answer would leave the page's
      // getDisplayMedia call pending.
      firstScreen().then(
        (video) => answer({ video, audio: 'loopback' }),
        (error: unknown) => {
          console.error('[systemSound]', error)
          answer(null)
        },
      )
    }),
  )
  channels.answer(SHELL_CALL.DISABLE_LOOPBACK_AUDIO, () =>
    session.defaultSession.setDisplayMediaRequestHandler(null),
  )
}
