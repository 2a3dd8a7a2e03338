/*
 * Dresses the page before it is first painted, so that no light flashes at night.
 * Once the app runs, the themes take over.
 */
;(function () {
  var theme = 'minimal'
  var floral = false
  try {
    if (localStorage.getItem('vemo_apple_refresh_v1')) theme = localStorage.getItem('vemo_theme') || theme
    floral =
      (localStorage.getItem('vemo_ios_fixed_home_v1') || localStorage.getItem('vemo_android_fixed_home_v1')) ===
      'floral'
  } catch (_) {
    // Without storage every start is the first one.
  }
  document.body.setAttribute('data-chat-theme', theme)
  document.body.setAttribute('data-theme', floral ? 'floral' : theme === 'silver' ? 'minimal' : theme)
  document.querySelector('meta[name=theme-color]').content = getComputedStyle(document.body).backgroundColor
})()
