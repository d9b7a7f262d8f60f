/** Recordings and pictures of the onboarding; `tools/onboardingMedia.ts` makes them. Only addresses are loaded here. */
const FILES = import.meta.glob<string>('./media/*', { eager: true, query: '?url', import: 'default' })

const find = (name: string): string | undefined => FILES[`./media/${name}`]
const urlOf = (name: string): string => find(name) ?? ''

export const getGuideNarrationUrl = (locale: string): string | undefined => find(`${locale}-guide.mp3`)

export const getSpeakerTestAudioUrl = (locale: string): string =>
  find(`${locale}-speaker.mp3`) ?? urlOf('en-US-speaker.mp3')

export const INTRO_SOUND_URL = urlOf('intro.mp3')
export const COMPLETION_SOUND_URL = urlOf('completion.mp3')

/** Named by the millisecond at which each is revealed over the one before. */
export const INTRO_BACKGROUND_FRAMES: readonly string[] = [0, 400, 800, 1200, 1600].map((ms) =>
  urlOf(`intro-background-${ms}.webp`),
)

/** Settles when every picture is decoded or has failed. */
export async function preloadIntroImages(): Promise<void> {
  await Promise.allSettled(
    INTRO_BACKGROUND_FRAMES.map((url) => Object.assign(new Image(), { src: url }).decode()),
  )
}
