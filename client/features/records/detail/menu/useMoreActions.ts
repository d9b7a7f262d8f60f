/** The entries of a record's More menu. */
import { computed, h } from 'vue'
import { useClientFeatureFlagsStore } from '@/core/flags'
import type { IconName } from '@/kit'
import { type MessageKey, t } from '@/locales'
import { getBuiltInLanguageFlag } from '@/realtime/catalogue'
import { EXPORT_FORMATS, type ExportContent } from '../../export/exportFile'
import { languageName } from '../languageLabels'
import type { RecordViewState } from '../useRecordView'
import { copyIssueReport } from './issueReport'
import type { MenuAction } from './menuLayout'

/**
 * Counts places, not pictures: a selected language without a built-in flag still uses one of them
 * up.
 */
const STACKED_FLAGS = 3

const DOWNLOAD_CONTENTS: readonly { content: ExportContent; label: MessageKey; icon: IconName }[] = [
  { content: 'original', label: 'transTaskPage.original', icon: 'record' },
  { content: 'summary', label: 'transTaskPage.downloadContent.summary', icon: 'assistant' },
  { content: 'original_summary', label: 'transTaskPage.downloadContent.originalSummary', icon: 'folder' },
]

/**
 * Meant to be spread into a row, which supplies its own key, label and `run`. Both arguments are
 * plain booleans fixed when the row is built, so the switch moves only because the whole menu is
 * computed anew.
 */
const switchRow = (isOn: boolean, isBusy = false): Partial<MenuAction> => ({
  toggle: 'switch',
  checked: isOn,
  end: () => h('i', { class: ['more-menu-switch', { 'is-on': isOn, 'is-busy': isBusy }] }),
})

/**
 * One row that opens a submenu of ticks: the original text, then each known language. The ticks
 * come from the filters and not from the click, so a refused toggle leaves its tick where it was.
 */
function textFilters({ content, filters }: RecordViewState): MenuAction {
  const selected = filters.selectedLanguages.value
  const original: MenuAction = {
    key: 'original',
    label: t('transTaskPage.moreMenu.originalLanguage'),
    title: t('transTaskPage.moreMenu.originalLanguage'),
    icon: 'text-original',
    toggle: 'tick',
    checked: filters.showOriginal.value,
    run: filters.toggleOriginal,
  }
  const languages = content.knownLanguages.value.map((code): MenuAction => {
    const label = `${languageName(code)} ${code}`
    return {
      key: `target:${code}`,
      label,
      title: label,
      picture: getBuiltInLanguageFlag(code) ?? '',
      toggle: 'tick',
      checked: selected.includes(code),
      run: () => filters.toggleLanguage(code),
    }
  })
  // Without any source text there is nothing to show or hide, so the original gets no row. With no
  // languages either, the list is empty, and the entry below is disabled and has no `children`.
  const children = content.hasSourceText.value ? [original, ...languages] : languages
  // Cuts before it looks flags up: with four languages selected and no flag for the second, two
  // pictures are drawn, since the fourth doesn't move up.
  const flags = selected.slice(0, STACKED_FLAGS).flatMap((code) => getBuiltInLanguageFlag(code) ?? [])
  // The count in the label covers the row of the original too: the original and two languages
  // ticked make 3.
  return {
    key: 'textFilters',
    label: t('transTaskPage.moreMenu.textFilters', { count: children.filter((one) => one.checked).length }),
    icon: 'text-both',
    disabled: children.length === 0,
    ...(children.length > 0 && { children }),
    end: () =>
      h(
        'i',
        { class: 'more-menu-flags' },
        flags.map((src) => h('img', { src, alt: '' })),
      ),
  }
}

const diarization = ({ speakers: { showLabels } }: RecordViewState): MenuAction => ({
  key: 'diarization',
  label: t('translatePanel.diarization'),
  icon: showLabels.value ? 'people' : 'person',
  ...switchRow(showLabels.value),
  // Writes the ref that the row was built from, which makes the menu's `computed` run again with
  // the new icon and switch.
  run: () => (showLabels.value = !showLabels.value),
})

/**
 * Until the sharing state has loaded it is undefined, so the switch stands at off and is disabled.
 * Being busy changes only the look of the switch; `toggleRecordSharing` itself ignores a second
 * press.
 */
const sharingSwitch = ({ sharing }: RecordViewState): MenuAction => ({
  key: 'sharing',
  label: t('transTaskPage.moreMenu.sharing'),
  icon: 'share',
  ...switchRow(sharing.state.value?.enabled ?? false, sharing.isBusy.value),
  disabled: !sharing.state.value?.canToggle,
  run: sharing.toggleRecordSharing,
})

/**
 * Two levels deep, first the content and then the format, with both in the key, so that the same
 * format under two contents stays distinct. Blocking disables the formats alone, and the submenus
 * can still be opened.
 */
const download = ({ exporting }: RecordViewState): MenuAction => ({
  key: 'download',
  label: t('transTaskPage.moreMenu.download'),
  icon: 'download',
  children: DOWNLOAD_CONTENTS.map(({ content, label, icon }) => ({
    key: `download:${content}`,
    label: t(label),
    icon,
    children: EXPORT_FORMATS.map(({ format, label: name }) => ({
      key: `download:${content}:${format}`,
      label: name,
      disabled: exporting.isBlocked.value,
      run: () => exporting.runRecordExport(format, content),
    })),
  })),
})

export function useMoreActions(view: RecordViewState, dialogs: { rename(): void; remove(): void }) {
  const flags = useClientFeatureFlagsStore()
  const { detail, currentRecord, isCompleted, displayTitle } = view.content
  const { canExport, canRename, canReport, canDelete } = detail.capabilities

  // Rows hold plain values taken from refs, so they have to be built in here: a row made outside
  // would keep its first tick, label and disabled state.
  return computed(() => {
    // Takes the feature flag, a finished record and the record's own setting together; a running
    // meeting has no such row even if its speakers are told apart.
    const hasSpeakers =
      flags.isSpeakerDiarizationAvailable && isCompleted.value && currentRecord.value.diarizationEnabled
    // The order here is the order of the menu. A condition that fails leaves `false` or
    // `undefined` in its place, to be dropped at the end.
    const actions: (MenuAction | false | undefined)[] = [
      textFilters(view),
      hasSpeakers && diarization(view),
      view.sharing.applies.value && sharingSwitch(view),
      canExport && download(view),
      canRename && { key: 'rename', label: t('common.rename'), icon: 'edit', run: dialogs.rename },
      canReport && {
        key: 'report',
        label: t('transTaskPage.moreMenu.report'),
        icon: 'warning',
        // Reads the title when the row is pressed, so a record renamed in the meantime is reported
        // under its new name.
        run: () => copyIssueReport(detail, displayTitle.value),
      },
      canDelete && {
        key: 'delete',
        label: t('common.delete'),
        icon: 'bin',
        danger: true,
        run: dialogs.remove,
      },
    ]
    // The type predicate is what lets the result count as `MenuAction[]`; the filter alone removes
    // the gaps only at run time.
    return actions.filter((action): action is MenuAction => Boolean(action))
  })
}
