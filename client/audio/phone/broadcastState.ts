/** What is known of the broadcast that carries an iPhone's internal sound. One set a page. */
import { readonly, ref, type Ref } from 'vue'
import { t } from '@/locales'

/** Written by the bridge to the phone only. */
export const broadcast = { active: ref(false), startPending: ref(false), deferredHandoff: ref(false) }

/** The extension broadcasts, or its heartbeat is fresh. */
export const iosBroadcastActive: Readonly<Ref<boolean>> = readonly(broadcast.active)
/** The user was asked to start the broadcast. */
export const iosBroadcastStartPending: Readonly<Ref<boolean>> = readonly(broadcast.startPending)
/** The app keeps its own microphone until that broadcast has started. */
export const iosBroadcastDeferredHandoff: Readonly<Ref<boolean>> = readonly(broadcast.deferredHandoff)

export class IosAppAudioBroadcastCancelledError extends Error {
  override readonly name = 'IosAppAudioBroadcastCancelledError'
  readonly userMessageKey = 'uiText.iosAudioCancelled'
  /** The microphone went on running through the cancelled start. */
  keptMicrophone = false

  constructor() {
    super(t('uiText.iosAudioCancelled'))
  }
}
