/** Stands in for the CAPTCHA service's web script in a local build: a popup with a button for each outcome. */
window.initAliyunCaptcha = ({ SceneId, success, fail, onError, onClose, getInstance }) => {
  const popup = Object.assign(document.createElement('div'), { id: 'aliyunCaptcha-window-popup' })
  popup.setAttribute('role', 'dialog')
  popup.setAttribute('aria-label', 'Verification')
  // The z-index is the highest that browsers take, and the wide shadow dims the page without an
  // element of its own.
  popup.style.cssText = `position: fixed; top: 50%; left: 50%; z-index: 2147483647; translate: -50% -50%;
    display: grid; gap: 8px; width: 320px; padding: 20px; border-radius: 12px; background: #fff;
    box-shadow: 0 0 0 100vmax #0006`

  const status = document.createElement('p')
  status.setAttribute('role', 'status')
  status.textContent = 'Local verification: choose how it ends.'
  popup.append(status)

  // The keys become the labels of the buttons. Pass hands over a token made from the scene, so a
  // scene named login gives passed:login. No outcome closes the popup; that is left to the caller
  // through hide.
  const outcomes = {
    Pass: () => success(`passed:${SceneId}`),
    Fail() {
      status.textContent = 'That attempt failed. Try again.'
      fail()
    },
    'Break down': () => onError(),
    Dismiss: () => onClose('userDismiss'),
  }
  for (const [textContent, choose] of Object.entries(outcomes)) {
    const button = Object.assign(document.createElement('button'), { type: 'button', textContent })
    button.style.cssText = 'padding: 8px; border: 1px solid #8f959e; border-radius: 8px; color: inherit'
    button.addEventListener('click', choose)
    popup.append(button)
  }

  // One popup is attached and detached, so its status text stays between showings. A button can
  // take the focus only after show has attached it.
  getInstance({
    show: () => document.body.append(popup),
    hide: () => popup.remove(),
    // Nobody passes unseen here, so the popup always asks.
    startTracelessVerification: () => popup.querySelector('button').focus(),
  })
}
