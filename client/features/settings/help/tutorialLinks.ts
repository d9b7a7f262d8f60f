/** Where the tutorials' videos and manuals are, by language, region and shell. */
import { WEBSITE_URLS } from '@/core/region'

declare global {
  interface ImportMetaEnv {
    /** A video is at `<base><tutorial>-<cn or global>/`. */
    readonly VITE_TUTORIAL_VIDEO_BASE?: string
  }
}

export type TutorialMode = 'translation' | 'presentation' | 'call'

export interface TutorialLink {
  video?: { duration: string; url: string }
  manual?: string
}

/**
 * An empty setting falls back to the academy's address as well, because of || in place of ??. The
 * base must end in a slash, as the tutorial's name is appended directly.
 */
const VIDEO_BASE = import.meta.env.VITE_TUTORIAL_VIDEO_BASE || `${WEBSITE_URLS.academy}videos/`
const DURATIONS = {
  translation: { cn: '0:55', global: '1:09' },
  presentation: { cn: '1:29', global: '1:45' },
  call: { cn: '1:48', global: '1:45' },
  enterprise: { cn: '1:43', global: '1:57' },
}

/**
 * The region picks both the duration and the folder: 'call' in China gives '1:48' and an address
 * ending in 'call-cn/'.
 */
export function getTutorialVideo(tutorial: keyof typeof DURATIONS, isChina: boolean) {
  const region = isChina ? 'cn' : 'global'
  return { duration: DURATIONS[tutorial][region], url: `${VIDEO_BASE}${tutorial}-${region}/` }
}

function manualUrl(locale: string, page: string): string {
  // Only zh-TW keeps its region; other locales are cut to the language, so 'zh-CN' becomes 'zh'.
  // 'en-US' becomes 'en', which gets no folder of its own below.
  const language = locale === 'zh-TW' ? 'zh_tw' : locale.split('-')[0]
  return `${WEBSITE_URLS.home}${language === 'en' ? '' : `${language}/`}docs/${page}/`
}

export const getEnterpriseGuideUrl = (locale: string): string => manualUrl(locale, 'enterprise-guide')

/**
 * The shell changes only the manual for translation; the other two modes have one page for all
 * shells. Videos depend on isChina and not on the locale.
 */
export function getTutorialLinks(
  locale: string,
  isChina: boolean,
  isPhoneShell: boolean,
): Record<TutorialMode, TutorialLink> {
  const link = (mode: TutorialMode, page: string): TutorialLink => ({
    video: getTutorialVideo(mode, isChina),
    manual: manualUrl(locale, page),
  })
  return {
    translation: link('translation', isPhoneShell ? 'mobile-quickstart' : 'quickstart-desktop'),
    presentation: link('presentation', 'presentation-mode'),
    call: link('call', 'call-mode'),
  }
}
