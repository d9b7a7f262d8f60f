/** Ends a subscription made through the bridge. */
export type Unsubscribe = () => void
