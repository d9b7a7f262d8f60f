/** What the guide of the virtual microphone shows, page by page. */
import { desktopApi, getDesktopOS } from '@/core/platform'
import { DOWNLOAD_PAGE_URL, getCurrentRegion, SERVICE_DOMAIN } from '@/core/region'
import type { MessageKey } from '@/locales'
import { VIRTUAL_CABLE_URL } from '../../virtualMic/section/systemPages'

/** A part of the interface, drawn large: a device chosen in a list, or a button. */
export type GuidePicture =
  | { kind: 'device'; of: 'speaker' | 'microphone'; name: string }
  | { kind: 'install' | 'speech' | 'start' }

export interface GuidePage {
  /** Names the picture or the video. */
  visual: MessageKey
  /** Without one the page has the video. */
  picture?: GuidePicture
  title?: MessageKey
  text?: MessageKey
  link?: { label: MessageKey; url: string }
}

const CABLE_INPUT = 'CABLE Input'
const CABLE_OUTPUT = 'CABLE Output'
const DOCUMENTATION = '/docs/how-to-set-up-virtual-microphone-on-windows/'

const step = (title: MessageKey, page: Omit<GuidePage, 'visual' | 'title'> = {}): GuidePage => ({
  visual: title,
  title,
  ...page,
})

const WINDOWS_PAGES: readonly GuidePage[] = [
  step('audioSource.virtualMicSetupWinTutorialDescription'),
  step('audioSource.virtualMicSetupWinStep1Title', {
    picture: { kind: 'install' },
    text: 'audioSource.virtualMicSetupWinStep1Description',
    link: { label: 'audioSource.virtualMicSetupWinStep1LinkText', url: VIRTUAL_CABLE_URL },
  }),
  step('audioSource.virtualMicSetupWinAudioSettingsTitle', {
    picture: { kind: 'device', of: 'speaker', name: CABLE_INPUT },
    text: 'audioSource.virtualMicSetupWinAudioSettingsDescription',
  }),
  step('audioSource.virtualMicSetupWinStep2Title', {
    picture: { kind: 'device', of: 'speaker', name: CABLE_INPUT },
    text: 'audioSource.virtualMicSetupWinStep2Description',
  }),
  step('audioSource.virtualMicSetupWinStep3Title', {
    picture: { kind: 'speech' },
    text: 'audioSource.virtualMicSetupWinStep3Description',
  }),
  step('audioSource.virtualMicSetupWinStep4Title', {
    picture: { kind: 'start' },
    text: 'audioSource.virtualMicSetupWinStep4Description',
  }),
  step('audioSource.virtualMicSetupWinStep5Title', {
    picture: { kind: 'device', of: 'microphone', name: CABLE_OUTPUT },
    text: 'audioSource.virtualMicSetupWinStep5Description',
    link: {
      label: 'audioSource.virtualMicSetupWinStep5LinkText',
      url: new URL(DOCUMENTATION, DOWNLOAD_PAGE_URL).href,
    },
  }),
]

/** The last page names the device in its text, which the dialog puts together. */
const macPages = (deviceName: string): readonly GuidePage[] => [
  {
    visual: 'audioSource.virtualMicSetupStep2Visual',
    picture: { kind: 'speech' },
    text: 'audioSource.virtualMicSetupStep2Description',
  },
  {
    visual: 'audioSource.virtualMicSetupStep3Visual',
    picture: { kind: 'start' },
    text: 'audioSource.virtualMicSetupStep3Description',
  },
  {
    visual: 'audioSource.virtualMicSetupStep4Visual',
    picture: { kind: 'device', of: 'microphone', name: deviceName },
  },
]

/** The shell knows its system best; a browser only tells what it runs on. */
const isOnWindows = (): boolean => {
  const shell = desktopApi()
  return shell?.platform ? shell.platform === 'win32' : getDesktopOS() === 'windows'
}

export const listGuidePages = (deviceName: string): readonly GuidePage[] =>
  isOnWindows() ? WINDOWS_PAGES : macPages(deviceName)

export function getTutorialVideoUrl(): string {
  const [host, language] = getCurrentRegion() === 'cn' ? ['media-cn', 'zh'] : ['media', 'en']
  return `https://${host}.${SERVICE_DOMAIN}/app-media/tutorial/virtual-windows-${language}.mp4`
}
