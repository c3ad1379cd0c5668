import { getRequestListener } from '@hono/node-server'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { type Plugin, runnerImport } from 'vite'
import { checkReplies } from './contract/proxy.ts'

type Sandbox = { default: { fetch: (request: Request) => Response | Promise<Response> } }

/**
 * Simulates the WeChat plug-in in a browser. Every payment succeeds in the sandbox; signing in and
 * sharing fail, since they require the real app.
 */
function standInForWechat() {
  const methods = ['pay', 'authorize', 'share'].map(name => ({ name, rtype: 'promise' }))
  Object.assign(globalThis, {
    Capacitor: {
      getPlatform: () => 'web',
      PluginHeaders: [{ name: 'Wechat', methods }],
      async nativePromise(_: string, method: string, { prepayid }: { prepayid?: string } = {}) {
        if (method !== 'pay') throw new Error('fail service not found')
        await fetch(`/wechat/${prepayid}`, { method: 'POST' })
      },
    },
  })
}

/**
 * Serves the app and the API at one address: the sandbox handles everything outside /wap/. If .env
 * sets an API server, that server handles /api instead.
 */
export function sandboxServer(apiHost?: string): Plugin {
  const answer = (load: () => Promise<Sandbox>) => {
    const listener = getRequestListener(async request => (await load()).default.fetch(request), {
      overrideGlobalObjects: false,
    })
    return (request: IncomingMessage, response: ServerResponse, next: () => void) =>
      request.url!.startsWith('/wap/') ? next() : listener(request, response)
  }
  const proxy = apiHost
    ? { '/api': { target: apiHost, changeOrigin: true, configure: checkReplies } }
    : undefined
  return {
    name: 'sandbox-server',
    config: () => ({ server: { proxy }, preview: { proxy } }),
    transformIndexHtml: (_, { server }) =>
      server && !apiHost ? [{ tag: 'script', children: `(${standInForWechat})()` }] : [],
    configureServer(server) {
      if (!apiHost)
        server.middlewares.use(
          answer(() => server.ssrLoadModule('/sandbox/index.ts') as Promise<Sandbox>),
        )
      // Reload the whole sandbox when one of its files is changed, added or deleted: otherwise,
      // modules that have already imported the file would keep using its old version.
      const { moduleGraph } = server.environments.ssr
      server.watcher.on(
        'all',
        (_, file) =>
          (file.startsWith(`${server.config.root}/sandbox/`) ||
            moduleGraph.getModulesByFile(file)) &&
          moduleGraph.invalidateAll(),
      )
      server.printUrls = () => {
        const { local, network } = server.resolvedUrls!
        const who = apiHost
          ? `API server: ${apiHost}`
          : 'Demo sign-in: 13800138000, password 123456'
        server.config.logger.info(`\n  ${['岚栖优选', ...local, ...network, who].join('\n  ')}\n`)
      }
    },
    configurePreviewServer(server) {
      let sandbox: Promise<Sandbox>
      if (!apiHost) {
        server.middlewares.use(
          answer(
            () =>
              (sandbox ??= runnerImport<Sandbox>('./sandbox/index.ts', {
                root: server.config.root,
                resolve: { alias: server.config.resolve.alias },
              }).then(result => result.module)),
          ),
        )
      }
    },
  }
}
