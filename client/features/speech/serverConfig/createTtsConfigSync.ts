/** Keeps the service informed of the voices in which it speaks, and of whether it is the one that speaks. */
import { WsAction } from '@shared/service/socketActions'
import { normalizeVoiceCloneConfig } from '@/realtime/speech'
import type { TargetVoiceConfig, TtsConfigSync, TtsConfigSyncContext } from '@/realtime/task'
import { buildAudienceMessage, buildPanelMessage, type TtsConfigMessage } from './configMessages'
import { createMultiTargetPlayer } from './multiTargetPlayer'
import { resolveSpeechShareTtsVoice, speechShareTargetSupportsClone } from './speechShareVoices'

export function createTtsConfigSync(context: TtsConfigSyncContext): TtsConfigSync {
  const { userConfig, wsStore, ttsSoundList, serverTtsOwnerActive, speechShareServerTtsEnabled } = context
  // The voice lookup can be handed over before its definition because function declarations are
  // hoisted. The player calls it anew at each broadcast, so it picks up voices saved later.
  const applyLocalMultiTargetTtsOptions = createMultiTargetPlayer(context, getSpeechShareTargetVoiceConfig)
  const pauseAll = (): void => ttsSoundList.forEach((player) => player.pauseTtsAudio())
  const isBroadcastTarget = (target: string): boolean =>
    context.speechShareLangMatches(target, context.normalizedLocalMultiTargetBroadcastTargetLang.value)

  // Answers the voice that will really be used, which may differ from the saved one. If the saved
  // key is gone from the catalogue, the result is the default voice marked 'runtime_fallback',
  // while the saved choice is left alone and applies again once the catalogue has it.
  function getSpeechShareTargetVoiceConfig(lang: string): TargetVoiceConfig {
    // A language that normalizes to nothing is treated as the main target language.
    const target =
      context.normalizeSpeechShareTargetLang(lang) || context.normalizedSpeechShareMainTargetLang.value
    const saved = userConfig.config.global.speechShareTtsVoices[target]
    const resolved = resolveSpeechShareTtsVoice(target, saved?.voice)
    const isFallback = resolved?.usedRuntimeFallback === true
    return {
      voice: resolved?.voice.id ?? '',
      platform: resolved?.voice.provider,
      voiceSelectionSource: isFallback ? 'runtime_fallback' : (saved?.voiceSelectionSource ?? 'default'),
      voiceResolvedFrom: isFallback ? 'provider_availability' : (saved?.voiceResolvedFrom ?? 'default'),
    }
  }

  function setSpeechShareTargetVoice(lang: string, voiceKey: string): boolean {
    const target = context.normalizeSpeechShareTargetLang(lang)
    // A blank key has to be stopped here: the lookup would answer it with the default voice and no
    // fallback flag, and that default would then be saved as a manual choice.
    const resolved = target && voiceKey.trim() ? resolveSpeechShareTtsVoice(target, voiceKey) : null
    // An unknown key resolves to a fallback, which counts as a refusal, so nothing is saved or
    // sent.
    if (!resolved || resolved.usedRuntimeFallback) return false
    // The choice must be stored before the two calls below, because both read the voice back from
    // the config.
    userConfig.config.global.speechShareTtsVoices[target] = {
      voice: resolved.voice.key,
      voiceSelectionSource: 'manual',
      voiceResolvedFrom: 'manual',
    }
    if (context.isLocalMultiTargetMode.value && isBroadcastTarget(target)) applyLocalMultiTargetTtsOptions()
    if (serverTtsOwnerActive.value) syncAllTtsConfigToServer(false)
    return true
  }

  function audienceMessage(langPair: string, forcedOff: boolean): TtsConfigMessage {
    const target = context.targetLangOf(langPair)
    const { provider, hasClone } = normalizeVoiceCloneConfig(userConfig.config.global.voiceClone)
    // All three must hold: the switch is on, a clone exists, and the catalogue lets this provider
    // speak this language. Otherwise the null provider makes the message a preset one, so a single
    // list of pairs can mix clones and presets.
    const usesClone =
      context.speechShareVoiceCloneEnabled.value &&
      hasClone &&
      speechShareTargetSupportsClone(target, provider)
    const audience = {
      langPair,
      target,
      playback: userConfig.ensureSpeechShareTtsPlaybackConfig(),
      preset: getSpeechShareTargetVoiceConfig(target),
      cloneProvider: usesClone ? provider : null,
    }
    return buildAudienceMessage(audience, forcedOff)
  }

  // Presentation mode is tested first and so wins over the multilingual mode. With neither on,
  // there is one message for each panel's player.
  function configMessages(forcedOff: boolean): TtsConfigMessage[] {
    if (context.speechShareModeEnabled.value) {
      return context.speechShareTransLangList.value.map((pair) => audienceMessage(pair, forcedOff))
    }
    if (context.isLocalMultiTargetMode.value) {
      // Every pair is reported, but only the broadcast language can be enabled. With en, zh and ja
      // as targets and ja broadcast, en and zh go out switched off.
      return context.localMultiTargetTransLangList.value.map((pair) =>
        audienceMessage(pair, forcedOff || !isBroadcastTarget(context.targetLangOf(pair))),
      )
    }
    return ttsSoundList.map((player) => buildPanelMessage(player.ttsOptions, forcedOff))
  }

  // The default is worked out at each call, so a call without an argument follows the current
  // owner state.
  function syncHostTtsSubscriptionToServer(forcedOff = !serverTtsOwnerActive.value): void {
    if (!wsStore.isConnected.value || !context.speechShareModeEnabled.value) return
    // Passing forcedOff as false can't switch the subscription on by itself: the service must own
    // speech and the presenter's switch must be on too.
    const enabled = serverTtsOwnerActive.value && !forcedOff && speechShareServerTtsEnabled.value
    const transTypes = enabled ? [context.speechShareMainLangPair.value] : []
    wsStore.send(WsAction.TTS_SUBSCRIBE, { enabled, transTypes })
  }

  function syncAllTtsConfigToServer(forcedOff = !serverTtsOwnerActive.value): void {
    if (!wsStore.isConnected.value) return
    // The subscription goes out ahead of the voice messages; outside presentation mode this call
    // sends nothing.
    syncHostTtsSubscriptionToServer(forcedOff)
    for (const message of configMessages(forcedOff)) wsStore.send(WsAction.TTS_CONFIG, message)
  }

  function setServerTtsOwnerActive(isAvailable: boolean): void {
    context.serverTtsOwnerAvailable.value = isAvailable
    // Local players are paused only when ownership changes hands, so repeating the same value
    // doesn't interrupt them. The new value must be set before the sync below, which reads it for
    // the subscription.
    if (serverTtsOwnerActive.value !== isAvailable) {
      serverTtsOwnerActive.value = isAvailable
      pauseAll()
    }
    syncAllTtsConfigToServer(!isAvailable)
  }

  // No voice message depends on this switch, so only the subscription is sent again. While the
  // service isn't the owner the value is just kept, and the next sync takes it into account.
  function setSpeechShareServerTtsEnabled(isOn: boolean): void {
    speechShareServerTtsEnabled.value = isOn
    if (!isOn) pauseAll()
    if (serverTtsOwnerActive.value) syncHostTtsSubscriptionToServer(false)
  }

  return {
    getSpeechShareTargetVoiceConfig,
    setSpeechShareTargetVoice,
    applyLocalMultiTargetTtsOptions,
    syncHostTtsSubscriptionToServer,
    syncAllTtsConfigToServer,
    setServerTtsOwnerActive,
    setSpeechShareServerTtsEnabled,
  }
}
