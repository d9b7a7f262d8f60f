/**
 * Provides the default title and button text for a system notification.
 */
export default {
  defaultTitle: 'Notice',
  defaultAction: 'View details',
}
