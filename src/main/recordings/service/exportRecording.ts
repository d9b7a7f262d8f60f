/*
 * Copies one recording into a file that the user picks in a save dialog. The source is opened
 * before the dialog appears, and the scope's key is taken then and compared again afterwards. A
 * controller registered in the window's state lets finishOwner abort the work from outside, and
 * the finally block removes it and closes the source on every path.
 */
import { type BrowserWindow, dialog } from 'electron'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { RecordingError } from '../errors'
import type { RecordingStorage } from '../storage'
import type { OwnerState } from './owners'

const NAME_LIMIT = 100

const isUnfitForName = (letter: string): boolean => letter < ' ' || '\\/:*?"<>|'.includes(letter)

function exportFileName({ title, startedAt }: RecordingIndexEntry): string {
  // An empty title becomes "Recording", and "a/b: c" becomes "a_b_ c".
  const name = Array.from(title || 'Recording', (letter) => (isUnfitForName(letter) ? '_' : letter)).join('')
  return `${name.slice(0, NAME_LIMIT)}-${new Date(startedAt).toISOString().slice(0, 10)}.m4a`
}

interface ExportRequest {
  window: BrowserWindow
  state: OwnerState
  scope: unknown
  id: unknown
}

/** False when the user cancels. The account may change while the dialog is open; then nothing is written. */
export async function exportRecording(
  storage: RecordingStorage,
  { window, state, scope, id }: ExportRequest,
): Promise<boolean> {
  const { generation } = state
  const controller = new AbortController()
  const { signal } = controller
  state.exports.add(controller)
  let opened
  try {
    opened = await storage.openExport(scope, id, signal)
    signal.throwIfAborted()
    // Opening can take a while, and a revocation in that time has raised the generation, so no
    // dialog is shown for it.
    if (state.generation !== generation) throw new RecordingError('Recording access changed')
    const key = storage.scopeKey(scope)
    const { canceled, filePath } = await dialog.showSaveDialog(window, {
      defaultPath: exportFileName(opened.row),
      filters: [{ name: 'M4A', extensions: ['m4a'] }],
    })
    if (canceled || !filePath) return false
    // Every request replaces state.scope with a new object, so the keys are compared and not the
    // objects.
    if (state.scope?.key !== key || storage.scopeKey(scope) !== key) {
      throw new RecordingError('Recording scope changed')
    }
    signal.throwIfAborted()
    await storage.writeExport(opened, filePath, signal)
    return true
  } finally {
    state.exports.delete(controller)
    await opened?.close()
  }
}
