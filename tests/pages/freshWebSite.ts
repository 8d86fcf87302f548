import type { SampleDeploymentOptions } from '@loomwell/sample-deployment'
import type { Browser } from 'playwright-core'
import { beforeAll, beforeEach } from 'vitest'
import { openWebSite, startBrowser, type OpenWebSite, type WebSite } from './webPage'

/** Gives each test of a file a deployment of its own, which nobody has visited yet. */
export function freshWebSite(options?: SampleDeploymentOptions): WebSite {
  let browser: Browser
  let site: OpenWebSite
  beforeAll(async () => {
    browser = await startBrowser()
    return () => browser.close()
  })
  beforeEach(async () => {
    site = await openWebSite(options, browser)
    return () => site.close()
  })
  return {
    get deployment() {
      return site.deployment
    },
    visit: () => site.visit(),
    enter: (path, how) => site.enter(path, how),
  }
}
