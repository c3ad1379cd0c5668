import { send } from '@/platform/http'
import { getStorage, setStorage } from '@/platform/storage'
import { optionalTimeout } from '@/request/client'

/** Source of the available customer service agents. */
export interface AgentList {
  /** URL of the server that lists the online agents. Empty if there is no such list. */
  server: string
  /** Fields that may identify an agent, in order of preference. */
  idFields: string[]
  /** Prefix of the storage keys for each visitor's last agent. */
  storagePrefix: 'gofly_last_agent_' | 'meiqia_last_agent_'
  /** Agent to use if no list is available. */
  fallbackAgent?: string
}

/** Loads the IDs of the agents who are online; none if the request fails. */
async function loadOnlineAgents({ server, idFields }: AgentList): Promise<string[]> {
  const request = { method: 'GET', timeout: optionalTimeout } as const
  const reply = await send(`${server}/online_kefu_list`, request).catch(() => undefined)
  const agents: unknown = Array.isArray(reply) ? reply : reply?.result
  if (!Array.isArray(agents)) return []
  return agents.map(agent => {
    const idField = idFields.find(field => agent?.[field])
    // The list may also contain plain IDs.
    return String(idField ? agent[idField] : agent)
  })
}

/**
 * Returns the agent whom this visitor last chatted with or, if that agent is offline, a random one
 * who is online. Stores the choice for the next visit.
 */
export async function chooseAgent(
  agentList: AgentList,
  visitor = 'guest',
): Promise<string | undefined> {
  const { server, storagePrefix, fallbackAgent } = agentList
  if (!server) return fallbackAgent
  const onlineAgents = await loadOnlineAgents(agentList)
  if (!onlineAgents.length) return fallbackAgent
  const storageKey = `${storagePrefix}${visitor}` as const
  const lastAgent = getStorage(storageKey)
  const randomIndex = Math.floor(Math.random() * onlineAgents.length)
  const agent = onlineAgents.includes(lastAgent) ? lastAgent : onlineAgents[randomIndex]
  setStorage(storageKey, agent)
  return agent
}
