import { shallowReactive } from 'vue'
import { pageTable } from '@/config/pages'
import { commonMessages, type Messages } from './common'

export interface MessageStore {
  language: string
  /** Returns the text of the key, or the key itself if there is none. */
  lookup(key: string): string
  merge(language: string, entries: Record<string, string>): void
}

const fallbackLanguage = 'zh-Hans'

const tables = shallowReactive<Record<string, Messages>>({})
for (const [language, messages] of Object.entries(commonMessages))
  tables[language] = shallowReactive({ ...messages })

function find(language: string, key: string) {
  const table = tables[language] ?? {}
  const [name, ...member] = key.split('.')
  const group = table[name]
  const text = (typeof group === 'object' && group[member.join('.')]) || table[key]
  return typeof text === 'string' ? text : undefined
}

function deviceLanguage() {
  const [language] = navigator.language.split('-')
  return language === 'zh' ? 'zh-Hans' : language
}

export const messageStore: MessageStore = shallowReactive({
  language: deviceLanguage(),
  lookup: (key: string) => find(messageStore.language, key) ?? find(fallbackLanguage, key) ?? key,
  merge(language: string, entries: Record<string, string>) {
    tables[language] ??= shallowReactive<Messages>({})
    Object.assign(tables[language], entries)
  },
})

type LocaleModules = Record<string, Record<string, string>>

export class LanguageLoader {
  /** Keys (`fileKey.language`) of all pages whose texts have been looked up. */
  readonly loadLocale: string[] = []

  constructor(readonly i18n: MessageStore) {}

  /** Returns where a page's texts are: area, file name, and prefix of their keys in the store. */
  getFileKey(path: unknown): { route?: string; file: string; fileKey: string } {
    const home = 'pages.index.index'
    if (typeof path !== 'string') return { route: 'app', file: home, fileKey: home }
    const [, first, second] = path.split('/')
    const base = path === '/' ? home : path.slice(1).replaceAll('/', '.')
    if (first === 'app') {
      const fileKey = base.replace('app.', '')
      return { route: 'app', file: fileKey, fileKey }
    }
    return {
      route: second,
      file: base.replace(`addon.${second}.`, ''),
      fileKey: base.replace('addon.', ''),
    }
  }

  setI18nLanguage(language: string) {
    this.i18n.language = language
  }

  /** Loads the texts of the main pages ("app") or of all others ("addon") and sets the language. */
  async loadAllLocaleMessages(group: string, language: string) {
    const pages =
      group === 'app' ? pageTable.pages : pageTable.subPackages.flatMap(({ pages }) => pages)
    const paths = pages.map(({ route }) => `/${route}`)
    await this.load(paths, language)
  }

  async loadLocaleMessages(path: string, language: string) {
    await this.load([path], language)
  }

  private async load(paths: string[], language: string) {
    const { localeModules } = await import('./modules')
    for (const path of paths) {
      this.mergePage(localeModules, path, fallbackLanguage)
      this.mergePage(localeModules, path, language)
    }
    this.setI18nLanguage(language)
  }

  private mergePage(modules: LocaleModules, path: string, language: string) {
    const { route, file, fileKey } = this.getFileKey(path)
    const mark = `${fileKey}.${language}`
    if (this.loadLocale.includes(mark)) return
    this.loadLocale.push(mark)
    const area = route === 'app' ? 'app' : `addon/${route}`
    const texts = Object.entries(modules[`/src/${area}/locale/${language}/${file}.json`] ?? {})
    this.i18n.merge(
      language,
      Object.fromEntries(texts.map(([key, text]) => [`${fileKey}.${key}`, text])),
    )
  }
}

export const languageLoader = new LanguageLoader(messageStore)

let shownRoutes = () => ['']

/**
 * Sets the callback that returns the routes on screen, without a leading "/": two of them during a
 * page transition. A callback, because the page stack belongs to a higher layer.
 */
export function setRouteSource(source: () => string[]) {
  shownRoutes = source
}

/** Returns the app-wide text of a key, else the text of the page on screen, else the key itself. */
export function translate(key: string): string {
  const fileKeys = shownRoutes().map(route => languageLoader.getFileKey(`/${route}`).fileKey)
  // Try all keys in the member's language first: a page's English text takes precedence over an
  // app-wide text that exists only in Chinese.
  for (const language of [messageStore.language, fallbackLanguage]) {
    const text = [key, ...fileKeys.map(fileKey => `${fileKey}.${key}`)]
      .map(one => find(language, one))
      .find(Boolean)
    if (text) return text
  }
  return key
}

let ready: Promise<void> | undefined
/** Loads the texts of all pages in the device's language. Later calls return the same promise. */
export const messagesReady = () => {
  const { language } = messageStore
  ready ??= languageLoader
    .loadAllLocaleMessages('app', language)
    .then(() => languageLoader.loadAllLocaleMessages('addon', language))
  return ready
}
