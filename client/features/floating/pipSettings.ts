import { useUserConfigStore } from '@/core/deviceSettings'
import type { PipTextDisplayMode } from '@shared/desktop/floatingWindow'

/** The stored look of the subtitles. They have one column only, so `split` reads as `mixed`. */
export function readPipSettings() {
  const stored = useUserConfigStore().config.global.pip
  const textDisplayMode: PipTextDisplayMode =
    stored.textDisplayMode === 'split' ? 'mixed' : stored.textDisplayMode
  return { ...stored, textDisplayMode }
}
