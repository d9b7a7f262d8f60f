/**
 * Titles the picker for the interface language, not for the languages being translated.
 */
export default {
  title: 'Interface Language',
  confirm: 'Confirm',
}
