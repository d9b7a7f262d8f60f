/** Pieces of pages: what stands in a place that is empty, on its way or has failed to load, and the search field. */
export { default as BaseSearchInput } from './BaseSearchInput.vue'
export { default as EmptyState } from './EmptyState.vue'
export { default as LoadFailure } from './LoadFailure.vue'
export { default as LoadFailureLine } from './LoadFailureLine.vue'
export { default as RetryButton } from './RetryButton.vue'
