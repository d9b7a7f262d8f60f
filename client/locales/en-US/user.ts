/**
 * Labels the user menu, with {name} filling the greeting.
 */
export default {
  profile: 'Profile',
  support: 'Support',
  deleteAccount: 'Delete account',
  welcome: 'Welcome, {name}',
}
