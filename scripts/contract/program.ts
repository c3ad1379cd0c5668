import { resolve } from 'node:path'
import ts from 'typescript'

const virtualFile = /\.vue\.ts$/
const scriptBlock = /^<script[^>]*>([^]*?)^<\/script>/gm

/**
 * Lets TypeScript read the scripts of Vue components: the script of `page.vue` is the virtual file
 * `page.vue.ts`, which is also where TypeScript looks for an import of `page.vue`.
 */
function readVueScripts(host: ts.CompilerHost) {
  const { fileExists, readFile } = host
  const componentOf = (file: string) => file.replace(virtualFile, '.vue')
  host.fileExists = file => fileExists(componentOf(file))
  host.readFile = file => {
    const text = readFile(componentOf(file))
    if (!text || !virtualFile.test(file)) return text
    return Array.from(text.matchAll(scriptBlock), ([, script]) => script).join('\n')
  }
}

/** Loads the app's source into TypeScript, without its tests. */
export function loadApp(): ts.Program {
  const root = process.cwd()
  const { config } = ts.readConfigFile(resolve(root, 'tsconfig.json'), ts.sys.readFile)
  const { fileNames, options } = ts.parseJsonConfigFileContent(
    { ...config, include: ['src'], exclude: ['**/*.test.ts'] },
    ts.sys,
    root,
  )
  const components = ts.sys.readDirectory(resolve(root, 'src'), ['.vue'])
  const host = ts.createCompilerHost(options)
  readVueScripts(host)
  return ts.createProgram([...fileNames, ...components.map(file => `${file}.ts`)], options, host)
}
