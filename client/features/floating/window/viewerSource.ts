import { type MaybeRefOrGetter, shallowRef } from 'vue'
import type { PipEntry } from '@shared/desktop/floatingWindow'

/** A presentation that is being watched. While there is one, the window shows it in place of the own task. */
export interface ViewerPipSource {
  readonly active: MaybeRefOrGetter<boolean>
  readonly entries: MaybeRefOrGetter<readonly PipEntry[]>
}

export const viewerPipSource = shallowRef<ViewerPipSource | null>(null)

/** Gives the undo, which leaves a newer source in its place. */
export function registerViewerPipSource(source: ViewerPipSource): () => void {
  viewerPipSource.value = source
  return () => {
    if (viewerPipSource.value === source) viewerPipSource.value = null
  }
}
