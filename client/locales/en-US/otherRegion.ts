/**
 * Tells a user that a second account exists in another region. Here confirm means staying in the
 * current region, while switch is the one that leaves it.
 */
export default {
  title: 'Account found in another region',
  switch: 'Switch region',
  confirm: 'Stay here',
  detected: 'You also have an account in another service region.',
  cn: 'China',
  global: 'Global',
  current: 'Current',
  tip: 'Accounts and records are kept separately in each region.',
  notNotifyAgain: "Don't remind me again",
}
