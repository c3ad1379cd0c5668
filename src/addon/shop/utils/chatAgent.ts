import { send } from '@/platform/http'
import { getStorage, setStorage } from '@/platform/storage'

/** Where a chat's agents are found. */
export interface AgentList {
  /** Empty: there is no list. */
  server: string
  /** Fields that name an agent, the best one first. */
  names: string[]
  /** Begins the storage keys that hold each visitor's last agent. */
  memory: 'gofly_last_agent_' | 'meiqia_last_agent_'
  /** Who answers when no list can be had. */
  otherwise?: string
}

/** The agent whom this visitor spoke with last, while they are there; else any of those who are. */
export async function chooseAgent(
  { server, names, memory, otherwise }: AgentList,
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
