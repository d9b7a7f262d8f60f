/** The voices of both directions, as the host chooses them and as the service is told. */
import { computed } from 'vue'
import type { CallLinkSession } from '@shared/service/call'
import type { CallTtsConfig } from '@shared/service/callSocket'
import { useUserConfigStore } from '@/core/deviceSettings'
import { normalizeVoiceCloneConfig } from '@/realtime/speech'
import { isCallLinkCatalogLoaded } from '../voices/catalog'
import { isCallLinkCloneSupported, presetVoiceConfig, resolveCallLinkVoice } from '../voices/voices'
import type { HostState } from './state'

/** Without a catalogue the service is left to find a voice. */
function presetConfig(from: string, to: string, voiceKey: string, isOfPeer: boolean): CallTtsConfig {
  // The voice is sought in the language translated into, for that is the one it speaks.
  const voice = resolveCallLinkVoice(to, voiceKey)?.voice
  // This is false only when the catalogue is loaded and has no such voice.
  const enabled = voice !== undefined || !isCallLinkCatalogLoaded()
  // If a loaded catalogue lacks the chosen voice, the peer's direction reports 'default' but the
  // host's own still reports 'manual'.
  const isChosen = voiceKey !== '' && (enabled || !isOfPeer)
  return { ...presetVoiceConfig(from, to, voice, isChosen ? 'manual' : 'default'), enabled }
}

/**
 * Announce is for each new connection, exposed is what the store offers to the page.
 */
export function createHostVoices({ runtime, preferences, session, isInCall }: HostState) {
  const userConfig = useUserConfigStore()
  const voiceCloneState = computed(() => normalizeVoiceCloneConfig(userConfig.config.global.voiceClone))
  const myCloneSupported = computed(() =>
    isCallLinkCloneSupported((session.value ?? preferences).guestLang, voiceCloneState.value.provider),
  )
  // The host's wish alone is not enough: a clone must exist, and the provider must support it for
  // the guest's language.
  const myCloneActive = computed(
    () => preferences.voiceCloneEnabled && voiceCloneState.value.hasClone && myCloneSupported.value,
  )
  /** On the current connection. */
  let isCloneAnnounced = false

  // A clone is enabled before the configuration that uses it, and withdrawn before the preset that
  // replaces it.
  function sendMyVoice({ hostLang, guestLang }: CallLinkSession): void {
    const { provider } = voiceCloneState.value
    const preset = presetConfig(hostLang, guestLang, preferences.voiceKey, false)
    if (!myCloneActive.value) {
      // The withdrawal is sent just where this connection was told of the clone.
      if (isCloneAnnounced) runtime.send('disableVoiceClone')
      isCloneAnnounced = false
      return void runtime.send('tts_config', preset)
    }
    // The flag takes the result of send, not a plain true, so it follows what became of the
    // message.
    isCloneAnnounced = runtime.send('enableVoiceClone', { provider })
    runtime.send('tts_config', {
      ...preset,
      enabled: true,
      platform: provider,
      voiceKind: 'clone',
      voiceSelectionSource: 'manual',
      voiceResolvedFrom: 'clone',
    })
  }

  // The languages are swapped: with an 'en' host and a 'zh' guest this is 'zh-en'.
  function sendPeerVoice({ hostLang, guestLang }: CallLinkSession): void {
    runtime.send('tts_config', presetConfig(guestLang, hostLang, preferences.peerVoiceKey, true))
  }

  // Outside a call the preference alone changes, and the next connection announces it.
  function tellInCall(send: (call: CallLinkSession) => void): void {
    if (session.value && isInCall.value) send(session.value)
  }

  return {
    /** A new connection knows nothing of what the one before it was told. */
    announce(call: CallLinkSession): void {
      isCloneAnnounced = false
      sendMyVoice(call)
      sendPeerVoice(call)
    },
    exposed: {
      voiceCloneState,
      myCloneSupported,
      myCloneActive,
      // Both preferences are set before sending, as sendMyVoice reads them.
      setMyVoice(voiceKey: string): void {
        preferences.voiceKey = voiceKey
        preferences.voiceCloneEnabled = false
        tellInCall(sendMyVoice)
      },
      setMyCloneEnabled(isEnabled: boolean): void {
        // Switching off is allowed even without a clone.
        if (isEnabled && !voiceCloneState.value.hasClone) return
        preferences.voiceCloneEnabled = isEnabled
        tellInCall(sendMyVoice)
      },
      setPeerVoice(voiceKey: string): void {
        preferences.peerVoiceKey = voiceKey
        tellInCall(sendPeerVoice)
      },
    },
  }
}
