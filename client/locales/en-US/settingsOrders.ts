/**
 * Heads the order list's columns: the order, its amount and its purchase date.
 */
export default {
  order: 'Order',
  amount: 'Amount',
  purchased: 'Purchased on',
}
