import { shallowReactive } from 'vue'
import { pageTable } from '@/config/pages'
import { commonMessages, type Messages } from './common'

export interface MessageStore {
  language: string
  /** The text under the key, or the key itself when there is none. */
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
  /** One mark, file key and language, for each page whose texts have been looked for. */
  readonly loadLocale: string[] = []

  constructor(readonly i18n: MessageStore) {}

  /** Where a page's texts stand: its area, the name of its file, and what its keys begin with in the store. */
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

  /** Loads the texts of the main pages ("app") or of all other pages ("addon"), then switches to the language. */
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

/** The routes of the pages on screen, without a leading "/", are known further up: two while one page takes another's place. */
export function setRouteSource(source: () => string[]) {
  shownRoutes = source
}

/** The app-wide text of a key, else that of the page on screen, else the key itself. */
export function translate(key: string): string {
  const fileKeys = shownRoutes().map(route => languageLoader.getFileKey(`/${route}`).fileKey)
  // A page's English text goes before an app-wide one that exists in Chinese only.
  for (const language of [messageStore.language, fallbackLanguage]) {
    const text = [key, ...fileKeys.map(fileKey => `${fileKey}.${key}`)]
      .map(one => find(language, one))
      .find(Boolean)
    if (text) return text
  }
  return key
}

let ready: Promise<void> | undefined
/** Every page's texts in the device's language; the first page that has any loads them. */
export const messagesReady = () => {
  const { language } = messageStore
  ready ??= languageLoader
    .loadAllLocaleMessages('app', language)
    .then(() => languageLoader.loadAllLocaleMessages('addon', language))
  return ready
}
