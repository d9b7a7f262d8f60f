/** Pieces of pages with lists: what stands in an empty place, the way out of a failed load, the search field. */
export { default as BaseSearchInput } from './BaseSearchInput.vue'
export { default as EmptyState } from './EmptyState.vue'
export { default as RetryButton } from './RetryButton.vue'
