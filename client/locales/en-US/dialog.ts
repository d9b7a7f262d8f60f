/**
 * General wording for a confirmation that brings no text of its own.
 */
export default {
  cancel: 'Cancel',
  confirm: 'Confirm',
  title: 'Confirm',
  defaultContent: 'Are you sure you want to perform this operation?',
}
