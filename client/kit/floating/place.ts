/** Where a box stands beside the element that it belongs to. */
export type Side = 'top' | 'bottom' | 'left' | 'right'
/** The side of the element, then where the box lines up with it; without that, in the middle. */
export type Placement = Side | `${Side}-start` | `${Side}-end`
