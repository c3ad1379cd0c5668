import { loadEnv, type Plugin } from 'vite'
import { sendEarlyRequests } from '../../src/platform/early.ts'

/**
 * Adds a script that requests the home tab's data before the app has loaded. The phone build has no
 * such script, because the app must not send requests before the member accepts the privacy policy.
 */
export const earlyRequests = (mode: string): Plugin => ({
  name: 'early-requests',
  transformIndexHtml(_, { server }) {
    if (mode === 'phone') return
    const { VITE_API_HOST = '', VITE_SITE_ID = '' } = loadEnv(mode, process.cwd())
    const given = ['/wap/', server ? '' : VITE_API_HOST.replace(/\/$/, ''), VITE_SITE_ID]
    return [
      {
        tag: 'script',
        children: `(${sendEarlyRequests})(${given.map(value => JSON.stringify(value)).join()})`,
      },
    ]
  },
})
