/**
 * Labels a granted bonus and its reversal, keyed under campaign, not orders.
 */
export default {
  campaign: {
    bonus: '本次赠送',
    bonusReversal: '赠送退回',
  },
}
