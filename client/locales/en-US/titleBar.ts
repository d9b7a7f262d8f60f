/**
 * Labels the window's title bar buttons, with separate texts for an update on offer and one under
 * way.
 */
export default {
  refresh: 'Refresh',
  toggleAlwaysOnTop: 'Toggle always on top',
  update: 'Update',
  updating: 'Updating…',
}
