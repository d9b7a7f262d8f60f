/**
 * Presents the choice between two server regions, each with a subtitle saying whom it suits, and
 * warns that accounts and records are not shared between them.
 */
export default {
  title: 'Select server region',
  description: 'Choose the region closest to you. Accounts and records are kept separately in each region.',
  cn: 'China',
  global: 'Global',
  cnSubtitle: 'Recommended in mainland China',
  globalSubtitle: 'Recommended everywhere else',
}
