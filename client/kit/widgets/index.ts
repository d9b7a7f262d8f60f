/** Pieces of pages with lists: what stands in an empty place, and the search field. */
export { default as BaseSearchInput } from './BaseSearchInput.vue'
export { default as EmptyState } from './EmptyState.vue'
