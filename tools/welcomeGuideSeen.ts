/**
 * A script for the page of a test or a bench: the guides, which would cover a new profile's screen, stay away.
 * The marks of the two modes' guides are kept for each account, so they are answered instead of written.
 */
export const WELCOME_GUIDE_SEEN = `if (origin !== 'null') {
  localStorage.setItem('app_first_launch_guide_shown', 'true')
  const getItem = Storage.prototype.getItem
  Storage.prototype.getItem = function (key) {
    return /^rovuze_(phone_mode_tutorial|speech_share_feature_guide)_/.test(key) ? '1' : getItem.call(this, key)
  }
}`
