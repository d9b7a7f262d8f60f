/*
 * Keeps the picked orders in a map by id and derives their list, their sum and the select-all
 * state from it. Only the selectable rows follow `held`: an order that drops out of that list
 * stays picked until it is toggled, dropped or cleared.
 */
import { computed, type Ref, shallowReactive } from 'vue'
import type { EligibleOrderRow } from './rows'

/** The orders to invoice, in the order in which they were picked. */
export function createSelection(held: Ref<EligibleOrderRow[]>) {
  const picked = shallowReactive(new Map<EligibleOrderRow['id'], EligibleOrderRow>())
  const orders = computed(() => [...picked.values()])
  const total = computed(() => orders.value.reduce((sum, { amount }) => sum + amount, 0))
  const selectable = computed(() => held.value.filter(({ invoicing }) => !invoicing))
  const has = ({ id }: EligibleOrderRow): boolean => picked.has(id)
  // `every` is true for an empty list, hence the check of the length.
  const hasAll = computed(() => selectable.value.length > 0 && selectable.value.every(has))

  function toggle(order: EligibleOrderRow): void {
    // `delete` tells whether the order was picked: if so it is now gone, if not it is added at the
    // end.
    if (!order.invoicing && !picked.delete(order.id)) picked.set(order.id, order)
  }

  function toggleAll(): void {
    if (hasAll.value) picked.clear()
    else for (const order of selectable.value) picked.set(order.id, order)
  }

  return {
    orders,
    total,
    selectable,
    has,
    hasAll,
    toggle,
    toggleAll,
    drop(orders: readonly EligibleOrderRow[]): void {
      for (const { id } of orders) picked.delete(id)
    },
    clear: (): void => picked.clear(),
  }
}
