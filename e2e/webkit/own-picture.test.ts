import { expect, inject, test } from 'vitest'
import { hasWebKit } from '#dev/browser'
import type {} from '#src/ui/pictures/theme-bg'
import { faintTexts, WITHOUT_LETTERS } from '../own-pictures'
import { eventually, openWebKit } from './driver'

/** Runs in the page. */
const putHarbour = async () => {
  await window.VemoThemeBg!.setBgFromBlob('ear', await (await fetch('pictures/harbour.jpg')).blob())
}

/** Runs in the page. */
const lookOfHome = () => ({
  boots: !!document.querySelector('#vemo-boot'),
  picture: !!document.querySelector('#ios-theme-home-bg.has-picture'),
  // The night sky lies behind the title.
  ink: document.querySelector<HTMLElement>('#home-ear .page-head > div')!.dataset.iosInk,
  glass: getComputedStyle(document.querySelector('#home-ear .ledger')!).getPropertyValue('-webkit-backdrop-filter'),
})

test.skipIf(!hasWebKit())('in WebKit an own picture is kept, and the words read on it', async () => {
  const page = await openWebKit()
  const homeIs = (look: object) => eventually(async () => expect(await page.evaluate(lookOfHome)).toMatchObject(look))
  const dressed = { boots: false, picture: true, ink: 'light', glass: 'blur(8px)' }
  await page.visit(`${inject('pageUrl')}?phone=ios`)
  await homeIs({ boots: false, picture: false })
  await page.evaluate(() => localStorage.setItem('vemo_onboarding_seen', '1'))
  await page.evaluate(putHarbour)
  await homeIs(dressed)
  await page.reload()
  await homeIs(dressed)

  // The greeting lies across the moon, where only its veil lets it read.
  await page.evaluate((rules) => {
    document.head.append(Object.assign(document.createElement('style'), { textContent: rules }))
  }, WITHOUT_LETTERS)
  await eventually(async () => {
    expect(await page.evaluate(faintTexts, (await page.picture()).toString('base64'))).toEqual([])
  })
})
