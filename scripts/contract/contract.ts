import { findApiCalls, type ApiCall, type Server } from './calls.ts'
import { loadApp } from './program.ts'
import { combine, createSchemaWriter, type Schema } from './schema.ts'

interface Parameter {
  name: string
  in: 'path' | 'query'
  required: boolean
  schema: Schema
}
type Content = Record<string, { schema: Schema }>
interface Operation {
  tags: [Server]
  summary: string
  description?: string
  servers?: { url: string }[]
  parameters?: Parameter[]
  requestBody?: { content: Content }
  responses: { 200: { description: string; content: Content } }
}
/** An OpenAPI document. */
export interface Contract {
  openapi: '3.1.0'
  info: { title: string; version: string; description: string }
  servers: { url: string; description: string }[]
  tags: { name: Server; description: string }[]
  /** Operations by path and lower-case method. */
  paths: Record<string, Record<string, Operation>>
  components: { schemas: Record<string, Schema> }
}

const description = `All requests of the app, derived from its source.

Each reply has the given code if the request succeeded. With any other code, the server refuses the
request, and the app shows msg. Numbers may be sent as text and text as numbers, and optional fields
may be null. Lists and records in a query use brackets: data[page]=1.`
const servers: Contract['tags'] = [
  { name: 'main', description: "The API server, with the member's token in the header token." },
  {
    name: 'partner',
    description: 'The API server, with the partner token in the headers Authorization and Token.',
  },
  {
    name: 'payment',
    description: 'The older payment service (VITE_LEGACY_PAY_URL), with its token in access-token.',
  },
]

/** One request of the app, with the types of its call as schemas. */
interface ApiRequest extends Omit<ApiCall, 'paths' | 'fields' | 'data'> {
  path: string
  fields: Schema
  /** Schema of the reply's `data`, or undefined if the reply is a stream of text. */
  data?: Schema
}

function groupBy<Item>(items: Item[], keyOf: (item: Item) => string): Item[][] {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    groups.set(key, [...(groups.get(key) ?? []), item])
  }
  return [...groups.values()]
}

/** Merges the fields of several requests. Only those that all of them send are required. */
function mergeFields(requests: Schema[]) {
  const properties: Record<string, Schema> = {}
  for (const name of requests.flatMap(request => Object.keys(request.properties ?? {}))) {
    const schemas = requests
      .map(request => request.properties?.[name])
      .filter(schema => schema !== undefined)
    properties[name] = combine('anyOf', schemas)
  }
  const required = Object.keys(properties).filter(name =>
    requests.every(request => request.required?.includes(name)),
  )
  return { type: 'object', properties, required }
}

/**
 * Merges the data that several requests get from an endpoint. Requests with the same fields get the
 * same data, of which each may use another part. Otherwise, the data may depend on the fields.
 */
function mergeData(requests: ApiRequest[]): Schema {
  const sentFields = ({ fields }: ApiRequest) => Object.keys(fields.properties ?? {}).join()
  const dataOf = ({ data = {} }: ApiRequest) => data
  const alternatives = groupBy(requests, sentFields).map(equalRequests =>
    combine('allOf', equalRequests.map(dataOf)),
  )
  return combine('anyOf', alternatives)
}

function toParameters(path: string, query: ReturnType<typeof mergeFields>): Parameter[] {
  const pathParameters = Array.from(path.matchAll(/\{(\w+)\}/g), ([, name]) => ({
    name,
    in: 'path' as const,
    required: true,
    schema: { type: 'string' },
  }))
  const queryParameters = Object.entries(query.properties).map(([name, schema]) => ({
    name,
    in: 'query' as const,
    required: query.required.includes(name),
    schema,
  }))
  return [...pathParameters, ...queryParameters]
}

function toReplyContent(requests: ApiRequest[]): Content {
  const [{ successCode, successStatus }] = requests
  const isStream = requests.every(request => !request.data)
  if (isStream) return { 'text/event-stream': { schema: { type: 'string' } } }
  const data = mergeData(requests)
  const isDataKnown = Object.keys(data).length > 0
  const isOlderService = successStatus !== undefined
  const [code, message] = isOlderService ? ['status', 'message'] : ['code', 'msg']
  const schema = {
    type: 'object',
    properties: {
      [code]: { const: successStatus ?? successCode },
      [message]: { type: 'string' },
      data,
    },
    required: isDataKnown ? [code, 'data'] : [code],
  }
  return { 'application/json': { schema } }
}

/** Describes an endpoint by all requests that the app sends to it. */
function toOperation(requests: ApiRequest[]): Operation {
  const [{ path, method, server, isUpload }] = requests
  const fields = mergeFields(requests.map(request => request.fields))
  const isInUrl = method === 'get' || method === 'delete'
  const bodyType = isUpload ? 'multipart/form-data' : 'application/json'
  return {
    tags: [server],
    summary: [...new Set(requests.map(({ name }) => name))].join(', '),
    description: [...new Set(requests.map(({ comment }) => comment))].join('\n').trim(),
    ...(server === 'payment' && { servers: [{ url: '/' }] }),
    parameters: toParameters(path, isInUrl ? fields : mergeFields([])),
    ...(!isInUrl && { requestBody: { content: { [bodyType]: { schema: fields } } } }),
    responses: { 200: { description: 'Success', content: toReplyContent(requests) } },
  }
}

/**
 * Derives the contract of the API servers from the calls of the API clients in the app's source,
 * and from their types. This takes some seconds.
 */
export function createContract(): Contract {
  const program = loadApp()
  const { schemas, toSchema, toRecordSchema } = createSchemaWriter(program.getTypeChecker())

  function toRequests({ paths, fields, data, ...call }: ApiCall): ApiRequest[] {
    const fieldsSchema = mergeFields(fields.map(toRecordSchema))
    const dataSchema = data && toSchema(data)
    const nullableData = dataSchema && combine('anyOf', [dataSchema, { type: 'null' }])
    return paths.map(path => ({
      ...call,
      path,
      fields: fieldsSchema,
      data: call.hasFallback ? nullableData : dataSchema,
    }))
  }

  const requests = findApiCalls(program).flatMap(toRequests)
  const paths: Contract['paths'] = {}
  // The names of path parameters may differ between the functions that call an endpoint.
  const withoutNames = (path: string) => path.replace(/\{\w+\}/g, '{}')
  for (const samePath of groupBy(requests, ({ path }) => withoutNames(path))) {
    const operations = groupBy(samePath, ({ method }) => method).map(sameEndpoint => [
      sameEndpoint[0].method,
      toOperation(sameEndpoint),
    ])
    paths[samePath[0].path] = Object.fromEntries(operations)
  }
  return {
    openapi: '3.1.0',
    info: { title: '岚栖优选', version: '1', description },
    servers: [{ url: '/api', description: 'VITE_API_HOST' }],
    tags: servers,
    paths,
    components: { schemas },
  }
}
