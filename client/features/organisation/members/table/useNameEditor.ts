/*
 * Holds the row being edited, its name as typed, and the state of saving it. start() takes a row
 * over, save() passes the trimmed name to the given function, and success ends in reset(), while a
 * failure keeps the text for another try. start() and cancel() do nothing during a save.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { DISPLAY_NAME_MAX_LENGTH, type EnterpriseMember } from '@shared/service/organisation'
import { createLatest } from '@shared/util/latest'

export type SaveDisplayName = (member: EnterpriseMember, name: string) => Promise<void>

/** The one display name of the table that is being edited. */
export function useNameEditor(saveName: SaveDisplayName) {
  const member = shallowRef<EnterpriseMember | null>(null)
  const name = ref('')
  const isSaving = ref(false)
  const hasFailed = ref(false)
  const latest = createLatest()

  // Trimmed and counted by code point, so "𠮷" is one character although its string length is 2.
  const length = computed(() => [...name.value.trim()].length)
  const isTooLong = computed(() => length.value > DISPLAY_NAME_MAX_LENGTH)

  function reset(): void {
    // A save still running can then neither close nor mark a row whose editing began later.
    latest.cancel()
    member.value = null
    name.value = ''
    isSaving.value = hasFailed.value = false
  }

  function start(edited: EnterpriseMember): void {
    if (isSaving.value) return
    reset()
    member.value = edited
    name.value = edited.displayName ?? ''
  }

  async function save(): Promise<void> {
    if (!member.value || isSaving.value || isTooLong.value) return
    const isCurrent = latest.hold()
    isSaving.value = true
    hasFailed.value = false
    try {
      await saveName(member.value, name.value.trim())
      if (isCurrent()) reset()
    } catch (error) {
      console.error('Failed to save display name:', error)
      if (!isCurrent()) return
      hasFailed.value = true
      isSaving.value = false
    }
  }

  function cancel(): void {
    if (!isSaving.value) reset()
  }

  onScopeDispose(reset)
  return { member, name, length, isTooLong, isSaving, hasFailed, start, save, cancel, reset }
}

export type NameEditor = ReturnType<typeof useNameEditor>
