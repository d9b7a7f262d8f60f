// Applies the light or dark theme before anything is drawn. Runs by itself in the head of the page.
;(function () {
  var KEY = 'rovuze.appearance'
  var EVENT = 'rovuze:appearance'
  var root = document.documentElement
  var systemDark = window.matchMedia ? window.matchMedia('(prefers-color-scheme: dark)') : null
  var resolved = 'light'

  function normalize(value) {
    return value === 'light' || value === 'dark' ? value : 'system'
  }

  function stored() {
    try {
      return normalize(localStorage.getItem(KEY))
    } catch {
      return 'system' // private browsing: the preference lasts as long as the page
    }
  }

  var mode = stored()

  // The floating subtitle window is see-through from its first picture on.
  if (/[?&]desktopWindow=mac-pip(&|$)/.test(location.search)) root.classList.add('mac-pip-window-mode')

  function apply() {
    resolved = mode === 'system' ? (systemDark && systemDark.matches ? 'dark' : 'light') : mode
    root.classList.toggle('dark', resolved === 'dark')
    root.style.colorScheme = resolved
    var theme = document.querySelector('meta[name="theme-color"]')
    if (theme) theme.setAttribute('content', resolved === 'dark' ? '#212121' : '#f5f5f5')
    window.dispatchEvent(new CustomEvent(EVENT, { detail: { mode: mode, resolved: resolved } }))
  }

  window.__rovuzeAppearance = {
    get mode() {
      return mode
    },
    get resolved() {
      return resolved
    },
    setMode: function (value) {
      mode = normalize(value)
      try {
        localStorage.setItem(KEY, mode)
      } catch {
        // the mode still holds for this page
      }
      apply()
    },
  }

  function onSystemChange() {
    if (mode === 'system') apply()
  }
  if (systemDark) {
    if (systemDark.addEventListener) systemDark.addEventListener('change', onSystemChange)
    else if (systemDark.addListener) systemDark.addListener(onSystemChange)
  }
  window.addEventListener('storage', function (event) {
    if (event.key !== KEY && event.key !== null) return
    mode = event.key === null ? 'system' : normalize(event.newValue)
    apply()
  })
  window.addEventListener('pageshow', apply)
  apply()
})()
