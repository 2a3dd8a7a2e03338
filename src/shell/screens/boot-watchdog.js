/*
 * Runs before every module and on any web view, however old, in the words all of them know.
 * Until the boot screen has gone, it says there what keeps the app from starting.
 */
;(function () {
  var LOAD_FAILED = '资源加载失败，请检查网络后重试'
  var agent = navigator.userAgent
  var lastError = ''
  var viewport = document.querySelector('meta[name=viewport]')

  if (/android/i.test(agent)) {
    if (agent.indexOf('VemoReducedEffects/1') >= 0) {
      window.__vemoReducedEffects = true
      document.documentElement.classList.add('vemo-reduced-effects')
      document.body.classList.add('vemo-android')
    }
    // A cold start may otherwise lay the page out at twice its size.
    if (viewport && viewport.content.indexOf('maximum-scale') < 0) {
      viewport.content += ', maximum-scale=1, user-scalable=no'
    }
  }

  function textOf(error) {
    return String((error && error.message) || error || '未知错误').slice(0, 120)
  }

  function slowStart() {
    var version = /Chrome\/(\d+)/.exec(agent)
    return (
      '启动时间异常地长。如果一直停在这里：点这里重试；仍不行请在系统设置里更新「Android System WebView」（当前：' +
      (version ? 'Chrome ' + version[1] : '未知') +
      '）；反复出现请截图这行字发给开发者。'
    )
  }

  function showProblem() {
    var status = document.getElementById('boot-status')
    if (window.__vemoBootDone || !status) return
    if (!lastError && window.__vemoBootError) lastError = textOf(window.__vemoBootError)
    status.textContent = lastError
      ? '启动出错：' + lastError + '。点这里重试；反复出现请截图这行字发给开发者。'
      : slowStart()
    status.className = lastError ? 'boot-problem boot-failed' : 'boot-problem'
    status.onclick = function () {
      location.reload()
    }
  }

  function showError(text) {
    if (window.__vemoBootDone) return
    // What fails after a missing file fails because of it.
    if (lastError !== LOAD_FAILED) lastError = text
    showProblem()
  }

  window.__vemoBootNotify = function (error) {
    showError(textOf(error))
  }

  window.addEventListener(
    'error',
    function (event) {
      var target = event.target
      if (event.error || event.message) showError(textOf(event.error || event.message))
      else if (target !== window && /^(script|link)$/i.test(target.tagName)) showError(LOAD_FAILED)
    },
    true
  )

  window.addEventListener('unhandledrejection', function (event) {
    showError(textOf(event.reason))
  })

  window.__vemoBootWatchdog = setTimeout(showProblem, 12000)
})()
