import { send } from '@/platform/http'
import { getStorage, setStorage } from '@/platform/storage'

/** Source of the available customer service agents. */
export interface AgentList {
  /** Empty if there is no list. */
  server: string
  /** Fields that may identify an agent, in order of preference. */
  idFields: string[]
  /** Prefix of the storage keys for each visitor's last agent. */
  storagePrefix: 'gofly_last_agent_' | 'meiqia_last_agent_'
  /** Agent to use if no list is available. */
  fallbackAgent?: string
}

/**
 * Returns the agent whom this visitor last chatted with or, if that agent is offline, a random one
 * who is online.
 */
export async function chooseAgent(
  { server, idFields: names, storagePrefix: memory, fallbackAgent: otherwise }: AgentList,
  visitor = 'guest',
): Promise<string | undefined> {
  if (!server) return otherwise
  const reply = await send(`${server}/online_kefu_list`, { method: 'GET' }).catch(() => undefined)
  const list = [reply, reply?.result].find(Array.isArray) ?? []
  const ids = list.map((agent: any) =>
    String(names.map(name => agent?.[name]).find(Boolean) ?? agent),
  )
  if (!ids.length) return otherwise
  const last = getStorage(`${memory}${visitor}`)
  const id = ids.includes(last) ? last : ids[Math.floor(Math.random() * ids.length)]
  setStorage(`${memory}${visitor}`, id)
  return id
}
