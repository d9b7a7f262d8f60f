/** Which script the home screen needs before it is usable, and what that weighs. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { brotliCompressSync } from 'node:zlib'
import type { Plugin, Rolldown } from 'vite'

export const FIRST_SCREEN_LIMIT_KB = 300

const HOME_PAGE = 'client/features/home/HomePage.vue'
/** The entry, and the one page that doesn't wait for the remaining texts. */
export const FIRST_SCREEN = ['client/app/main.ts', HOME_PAGE]
const FIRST_TEXTS = 'client/locales/en-US/first.ts'

/** What a screen can't be drawn without. A call's guest begins at the form of their link. */
const ROOTS = {
  first: [...FIRST_SCREEN, FIRST_TEXTS],
  /** The language with the heaviest texts. The English ones come too, to stand in for them. */
  'first-russian': [...FIRST_SCREEN, FIRST_TEXTS, 'client/locales/ru-RU/first.ts'],
  guest: [
    'client/app/main.ts',
    'client/features/call/guest/page/GuestCallPage.vue',
    FIRST_TEXTS,
    'client/locales/en-US/guest.ts',
  ],
  'share-viewer': [
    'client/app/main.ts',
    'client/features/share/viewer/page/SpeechShareViewerPage.vue',
    FIRST_TEXTS,
    'client/locales/en-US/viewer.ts',
  ],
}
type Screen = keyof typeof ROOTS

/** What the home screen shares with the first screens of a call's guest and of a viewer. */
const SHARED_PARTS = [
  /^client\/kit\/buttons\/(CircleLoading\.vue|CloseIconButton\.vue|vDisabled\.ts)$/,
  /^client\/kit\/banner\/(WarningBanner\.vue|banner\.css)$/,
  /^client\/kit\/dialog\/(dropRepeat|motion)\.ts$/,
  /^client\/kit\/floating\/PopupPanel\.vue$/,
  /^client\/kit\/menu\/Choice(List|Row)\.vue$/,
  /^client\/kit\/heads\/(formatMultiplier|ProductLogo|SpeechShareActionButton|SpeechShareModeLogo|TimelineSlider)\./,
  /^client\/kit\/tooltips\/ResponsiveTooltip\.vue$/,
  /^client\/core\/platform\/formats\.ts$/,
  /^client\/audio\/dialog\/VolumeBar\.vue$/,
  /^client\/features\/transcript\/text\/(chineseScript|panelChineseScript)\.ts$/,
  /^src\/shared\/service\/speakers\.ts$/,
]

/** Small parts of a guest's form that many later screens use too. Each would be a file of its own. */
const FORM_PARTS = [
  /^client\/kit\/buttons\/(Primary|Secondary)Button\.vue$/,
  /^client\/kit\/tooltips\/HelpTooltip\.vue$/,
  /^client\/kit\/duo\/controls\.ts$/,
  /^client\/kit\/appHandoff\/index\.ts$/,
  /^client\/features\/speech\/(index|clone\/dialogs|serverConfig\/speechShareVoices|settings\/(lazy|voices))\.ts$/,
  /^client\/features\/transcript\/text\/ChinesePanelDisplayMenu\.vue$/,
]

/** What a call's guest shares with its host. */
const CALL_PARTS = [
  /^client\/features\/call\/runtime\/(runtime|ringTimeout)\.ts$/,
  /^client\/features\/call\/controls\/(audioDevices|menuActions|useSecondClock)\.ts$/,
  /^client\/features\/call\/controls\/Call(Glyph|LinkHeaderControls|Status)\.vue$/,
  /^client\/features\/call\/api\/randomId\.ts$/,
  /^client\/features\/call\/voices\/CallVoiceField\.vue$/,
]

const isOneOf = (parts: RegExp[]) => (id: string) => parts.some((part) => part.test(sourceOf(id)))

/**
 * Left alone, the bundler cuts the home screen into some forty files, one for each set of later screens
 * that share a part of it, and small files compress badly. Each group takes what it imports along.
 */
export const FIRST_SCREEN_CHUNKS: Rolldown.CodeSplittingGroup[] = [
  { name: 'start', tags: ['$initial'], priority: 4 },
  { name: 'shared', test: isOneOf(SHARED_PARTS), priority: 3 },
  { name: 'home', test: (id) => sourceOf(id) === HOME_PAGE, priority: 2 },
  { name: 'form', test: isOneOf(FORM_PARTS), priority: 1 },
  { name: 'call', test: isOneOf(CALL_PARTS) },
]

/** For each built file, the length of each module in it. */
type Contents = Record<string, Record<string, number>>

/** Beside the build, since it is not served. */
const listOf = (dist: string, screen: string): string => `${dist}.${screen}-screen.json`
const sourceOf = (id: string): string =>
  relative('.', id.replace('\0', '').replace(/\?.*/, '')).replaceAll('\\', '/')

export function firstScreenPlugin(): Plugin {
  return {
    name: 'rovuze-first-screen',
    writeBundle({ dir = '' }, bundle) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      for (const [screen, roots] of Object.entries(ROOTS)) {
        const needed = new Set(
          chunks.filter(({ moduleIds }) => moduleIds.some((id) => roots.includes(sourceOf(id)))),
        )
        const contents: Contents = {}
        for (const { fileName, imports, modules } of needed) {
          for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
          contents[fileName] = Object.fromEntries(
            Object.entries(modules).map(([id, { renderedLength }]) => [id, renderedLength]),
          )
        }
        writeFileSync(listOf(dir, screen), JSON.stringify(contents))
      }
    },
  }
}

/** A package, or a folder of ours. */
function contributorOf(id: string): string {
  const packageName = /.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(id)?.[1]
  return packageName ?? sourceOf(id).replace(/\/[^/]+$/, '')
}

export interface FirstScreenScript {
  /** Paths within the build. */
  files: string[]
  /** Compressed with Brotli. */
  kilobytes: number
  /** The heaviest first. Each has its part of a file's size by its length there. */
  contributors: [name: string, kilobytes: number][]
}

export function weighFirstScreen(dist: string, screen: Screen = 'first'): FirstScreenScript {
  const contents = JSON.parse(readFileSync(listOf(dist, screen), 'utf8')) as Contents
  const weights = new Map<string, number>()
  let kilobytes = 0
  for (const [file, modules] of Object.entries(contents)) {
    const size = brotliCompressSync(readFileSync(join(dist, file))).length / 1000
    const total = Object.values(modules).reduce((sum, length) => sum + length, 0) || 1
    kilobytes += size
    for (const [id, length] of Object.entries(modules)) {
      const name = contributorOf(id)
      weights.set(name, (weights.get(name) ?? 0) + (size * length) / total)
    }
  }
  return {
    files: Object.keys(contents),
    kilobytes,
    contributors: [...weights].toSorted((a, b) => b[1] - a[1]),
  }
}
