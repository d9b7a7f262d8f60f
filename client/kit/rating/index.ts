/** Asks for a rating in the store that the client came from. */
export { useAppRating } from './useAppRating'
