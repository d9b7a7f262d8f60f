/**
 * What the home screen needs of the areas beside it. With the defaults it is a screen for plain
 * translation: the other modes say that they can't be had, and nothing of theirs is drawn.
 */
import type { Component } from 'vue'
import { toast } from '@/kit/toast'
import type { CallSound, SetupMicrophones } from '@/audio/dialog'
import { definePort } from '@/core/port'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import type { ShareBilling } from './multipliers'

export type CallStage = 'setup' | 'waiting' | 'incoming' | 'starting' | 'live' | 'ended'

/** Call mode: a translated call between two people. */
export interface CallModePort {
  isOn(): boolean
  /** Asks for the mode; `isOn` says whether it was granted. */
  setOn(on: boolean): void
  /** A call is under way, or one of its actions. */
  isBusy(): boolean
  stage(): CallStage
  elapsedSeconds(): number
  /** 0 to 100: of the microphone being chosen, later of the call. */
  inputLevel(): number
  /** Microphone and speaker of the call. */
  sound(): CallSound | undefined
  /** What the next call may use. */
  setupMicrophones(): SetupMicrophones | undefined
  loadSetupDevices(): void
  chooseSetupMicrophone(deviceId: string): void
  /** The user has not found this mode yet. */
  isNew(): boolean
  markSeen(): void
  openTutorialOnce(): void
  isTutorialOpen(): boolean
  /** Says so when a busy call forbids what the user asks for. */
  blockIfBusy(): boolean
}

export const callModePort = definePort<CallModePort>({
  isOn: () => false,
  setOn: (on) => {
    if (on) toast.warning(t('callLink.errorDisabled'))
  },
  isBusy: () => false,
  stage: () => 'setup',
  elapsedSeconds: () => 0,
  inputLevel: () => 0,
  sound: () => undefined,
  setupMicrophones: () => undefined,
  loadSetupDevices: () => {},
  chooseSetupMicrophone: () => {},
  isNew: () => false,
  markSeen: () => {},
  openTutorialOnce: () => {},
  isTutorialOpen: () => false,
  blockIfBusy: () => false,
})

export interface ShareSession extends ShareBilling {
  hostTaskId?: string | number | null
}

/** Presentation mode: one speaker, and viewers who read along in their own languages. */
export interface PresentationPort {
  isOn(): boolean
  setOn(on: boolean): void
  /** No task runs and no share is open. */
  canEdit(): boolean
  session(): ShareSession | null
  fetchSession(): Promise<ShareSession | null>
  /** Configures a share and starts the task itself. */
  openStartDialog(): void
  openShareDialog(): void
  isShareDialogOpen(): boolean
}

const refusePresentation = (): void => void toast.warning(t('speechShare.releaseDisabled'))

export const presentationPort = definePort<PresentationPort>({
  isOn: () => useTransRecordStore().speechShareModeEnabled,
  setOn: (on) => {
    if (on) refusePresentation()
    else useTransRecordStore().setSpeechShareModeEnabled(false)
  },
  canEdit: () => useTransRecordStore().taskStatus === 'idle',
  session: () => null,
  fetchSession: async () => null,
  openStartDialog: refusePresentation,
  openShareDialog: refusePresentation,
  isShareDialogOpen: () => false,
})

/** The profile and settings, which open over the screen. */
export interface SettingsPort {
  /** The phone's back button was pressed: one step back in there, false when there was none. */
  back(): boolean
}

export const settingsPort = definePort<SettingsPort>({ back: () => false })

/** Components that other areas put on the home screen; a place without one stays empty. */
export interface HomeParts {
  /** Stands in place of the panels in call mode. */
  callPanel: Component | null
  /** Mute and end, beside the audio source. */
  callControls: Component | null
  /** Draws nothing itself: it holds the presentation's dialog and keeps its session fresh. */
  shareHost: Component | null
  /** `modelValue`, and `mode` `call` or `speech`. */
  joinDialog: Component | null
}

export const homeParts = definePort<HomeParts>({
  callPanel: null,
  callControls: null,
  shareHost: null,
  joinDialog: null,
})
