/**
 * Labels the theme and language settings; systemHint explains the choice that follows the device.
 */
export default {
  theme: 'Theme',
  interface: 'Interface',
  language: 'Language',
  title: 'Appearance',
  description: 'Choose how Vavuze ZI looks on this device.',
  light: 'Light',
  dark: 'Dark',
  system: 'System',
  systemHint: 'Follows the appearance of your device',
}
