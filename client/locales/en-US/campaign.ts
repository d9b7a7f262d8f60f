/**
 * Labels a credit bonus and the entry that reverses it.
 */
export default {
  bonus: 'Bonus credit',
  bonusReversal: 'Bonus reversal',
}
