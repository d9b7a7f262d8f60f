/**
 * Labels the main navigation entries, one short word each.
 */
export default {
  settings: 'Settings',
  home: 'Home',
  profile: 'Profile',
  help: 'Help',
  about: 'About',
}
