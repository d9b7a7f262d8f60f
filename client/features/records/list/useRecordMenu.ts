/** The menu of one record or of the checked ones: star, move, perhaps rename, delete. */
import { computed, h, ref, watch } from 'vue'
import type { TaskFolder } from '@shared/service/records'
import type { MenuItem } from '@/kit/menu'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import FolderGlyph from '../folders/FolderGlyph.vue'
import { useFolderStore } from '../stores/folderStore'
import { useListContext } from './listContext'

/**
 * Marks the keys that stand for folders, apart from the fixed ones such as 'move' or 'return'.
 * Folder 12 gets the key 'folder:12', and select cuts the prefix off and reads the number 12
 * again.
 */
const FOLDER_KEY = 'folder:'

interface RecordMenuOptions {
  isStarred(): boolean
  /** A folder that is no target, since the record lies in it. */
  excludeFolderId?(): number | null | undefined
  showReturnOption(): boolean
  toggleStar(): void
  move(folderId: number | null): void
  rename?(): void
  remove(): void
}

const folderItem = ({ id, name, icon }: TaskFolder): MenuItem => ({
  key: FOLDER_KEY + id,
  label: name,
  start: () => h(FolderGlyph, { icon }),
})

export function useRecordMenu(options: RecordMenuOptions) {
  const folderStore = useFolderStore()
  const { replaceMoveSubmenu } = useListContext()
  const isOpen = ref(false)
  const view = ref<'actions' | 'move'>('actions')
  // Runs on opening and on closing alike, so a menu that was left at the folders starts with the
  // actions next time.
  watch(isOpen, () => (view.value = 'actions'))

  function moveTargets(): MenuItem[] {
    // With no excludeFolderId, or with null from it, no id is equal to it and every folder stays a
    // target.
    const folders = folderStore.folders.filter(({ id }) => id !== options.excludeFolderId?.()).map(folderItem)
    if (!options.showReturnOption()) return folders
    const label = t('transTaskPage.returnToRecordList')
    return [...folders, { key: 'return', label, icon: 'record', divided: folders.length > 0 }]
  }

  function actions(targets: MenuItem[]): MenuItem[] {
    // Either the entry keeps the menu open, so that select can swap the rows in place, or the
    // targets hang below it as children. Without targets neither is spread in, and choosing the
    // entry ends in the warning of switchView.
    const wayToTargets = replaceMoveSubmenu() ? { keepsOpen: true } : { children: targets }
    return [
      options.isStarred()
        ? { key: 'star', label: t('transTaskPage.starred'), icon: 'star-on' }
        : { key: 'star', label: t('transTaskPage.batchStar'), icon: 'star' },
      {
        key: 'move',
        label: t('transTaskPage.batchMoveToFolder'),
        icon: 'folder',
        ...(targets.length > 0 && wayToTargets),
      },
      ...(options.rename ? [{ key: 'rename', label: t('common.rename'), icon: 'edit' } as const] : []),
      { key: 'delete', label: t('common.delete'), icon: 'bin', danger: true },
    ]
  }

  // Made only while open: a list has hundreds of these menus.
  const items = computed<MenuItem[]>((shown = []) => {
    // While closed, the rows made last stay, or an empty list before the first opening. Returning
    // before the folders are read also means that a change of the folders doesn't compute a closed
    // menu anew.
    if (!isOpen.value) return shown
    if (view.value === 'actions') return actions(moveTargets())
    // The way back has the key of the way there, so that the focus stays on it.
    return [{ key: 'move', label: t('common.previous'), icon: 'back', keepsOpen: true }, ...moveTargets()]
  })

  function switchView(): void {
    if (moveTargets().length === 0) toast.warning(t('transTaskPage.createFolderFirst'))
    else view.value = view.value === 'move' ? 'actions' : 'move'
  }

  // The fixed keys must be tested first, since the last branch takes whatever remains as a target:
  // 'return' becomes null, which means no folder.
  function select(key: string): void {
    if (key === 'star') options.toggleStar()
    else if (key === 'move') switchView()
    else if (key === 'rename') options.rename?.()
    else if (key === 'delete') options.remove()
    else options.move(key === 'return' ? null : Number(key.slice(FOLDER_KEY.length)))
  }

  return { isOpen, items, select }
}
