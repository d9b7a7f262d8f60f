// Runs after the client's own script. If that never came or could not run, nothing else would lift the cover.
;(function () {
  if (document.documentElement.hasAttribute('data-started')) return
  var app = document.getElementById('app')
  app.appendChild(document.getElementById('app-failure').content)
  app.querySelector('button').addEventListener('click', function () {
    location.reload()
  })
  document.getElementById('app-loading').remove()
})()
