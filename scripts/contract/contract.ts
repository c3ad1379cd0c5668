import { findApiCalls, type ApiCall, type Server } from './calls.ts'
import { loadApp } from './program.ts'
import { combine, createSchemaWriter, type Schema } from './schema.ts'

interface Parameter {
  name: string
  in: 'path' | 'query'
  required?: true
  schema: Schema
}
type Content = Record<string, { schema: Schema }>
interface Operation {
  operationId: string
  tags: [Server]
  summary: string
  description?: string
  servers?: { url: string }[]
  /**
   * Alternative ways to authenticate. One is empty, because the app's source does not say which
   * requests require a sign-in.
   */
  security: Partial<Record<Server, []>>[]
  parameters?: Parameter[]
  requestBody?: { content: Content }
  responses: { 200: { description: string; content: Content } }
}
interface SecurityScheme {
  type: 'apiKey'
  in: 'header'
  name: string
  description: string
}
/** An OpenAPI document. */
export interface Contract {
  openapi: '3.1.0'
  info: { title: string; version: string; description: string }
  servers: { url: string; description: string }[]
  tags: { name: Server; description: string }[]
  /** Operations by path and lower-case method. */
  paths: Record<string, Record<string, Operation>>
  components: {
    schemas: Record<string, Schema>
    securitySchemes: Record<Server, SecurityScheme>
  }
}

const description = `All requests of the app, derived from its source.

Each reply has the given code if the request succeeded. With any other code, the server refuses the
request, and the app shows msg. Three codes concern more than one request, so do not use them for
other refusals: 401 (the token is missing or invalid, the member must sign in), 402 (the site is
closed) and 403 (the site does not exist). After 402 and 403, the app leaves the current page.

Request headers:
- Content-Type: application/json, or multipart/form-data for uploads
- site-id: VITE_SITE_ID
- channel: app, or supply for orders of supply chain goods
- token: the member's token, or the partner token
- Authorization: the partner token
- access-token: the partner token, or the token of the older payment service

The partner token is the member's token, or the token in the link that opened the app. The contract
does not say which requests require a sign-in: visitors send the same requests without a token.

Numbers may be sent as text and text as numbers, and optional fields may be null. Times are text in
China's time zone, such as 2026-03-05 08:30:09, unless a field is in Unix seconds. Amounts of money
are text in yuan, such as 12.50. Pictures are a URL, or a path on the API host. Lists and records in
a query use brackets: data[page]=1.`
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

const header = { type: 'apiKey', in: 'header' } as const
const securitySchemes: Record<Server, SecurityScheme> = {
  main: { ...header, name: 'token', description: "The member's token." },
  partner: { ...header, name: 'token', description: 'The partner token.' },
  payment: { ...header, name: 'access-token', description: 'Token of the older payment service.' },
}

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

const isNull = ({ type }: Schema) => type === 'null'
const allowsNull = ({ anyOf = [] }: Schema) => anyOf.some(isNull)
const withoutNull = (schema: Schema): Schema =>
  allowsNull(schema)
    ? combine('anyOf', schema.anyOf!.filter(part => !isNull(part)).map(withoutNull))
    : schema
/**
 * Returns the schema of data that satisfy every one of the schemas. Code generators cannot join a
 * schema that allows null with one that does not.
 */
function intersect(schemas: Schema[]): Schema {
  const mayBeNull = schemas.every(allowsNull)
  return combine('allOf', mayBeNull ? schemas : schemas.map(withoutNull))
}

/**
 * Merges the data that several requests get from an endpoint. Requests with the same fields get the
 * same data, of which each may use another part. Otherwise, the data may depend on the fields.
 */
function mergeData(requests: ApiRequest[]): Schema {
  const sentFields = ({ fields }: ApiRequest) => Object.keys(fields.properties ?? {}).join()
  const dataOf = ({ data = {} }: ApiRequest) => data
  const alternatives = groupBy(requests, sentFields).map(equalRequests =>
    intersect(equalRequests.map(dataOf)),
  )
  return combine('anyOf', alternatives)
}

function toParameters(path: string, query: ReturnType<typeof mergeFields>): Parameter[] {
  const pathParameters = Array.from(path.matchAll(/\{(\w+)\}/g), ([, name]) => ({
    name,
    in: 'path' as const,
    required: true as const,
    schema: { type: 'string' },
  }))
  // None is required, because the app omits empty lists and records.
  const queryParameters = Object.entries(query.properties).map(([name, schema]) => ({
    name,
    in: 'query' as const,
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
function toOperation(path: string, requests: ApiRequest[]): Operation {
  const [{ method, server, isUpload }] = requests
  const names = [...new Set(requests.map(({ name }) => name))].sort()
  const comments = requests
    .filter(({ comment }) => comment)
    .map(({ name, comment }) => `${name}: ${comment}`)
  const callingServers = [...new Set(requests.map(request => request.server))]
  const fields = mergeFields(requests.map(request => request.fields))
  const isInUrl = method === 'get' || method === 'delete'
  const bodyType = isUpload ? 'multipart/form-data' : 'application/json'
  return {
    operationId: names[0],
    tags: [server],
    summary: names.join(', '),
    description: [...new Set(comments)].join('\n'),
    ...(server === 'payment' && { servers: [{ url: '/' }] }),
    security: [...callingServers.map(name => ({ [name]: [] })), {}],
    parameters: toParameters(path, isInUrl ? fields : mergeFields([])),
    ...(!isInUrl && { requestBody: { content: { [bodyType]: { schema: fields } } } }),
    responses: { 200: { description: 'Success', content: toReplyContent(requests) } },
  }
}

/** Adds method and path to operation ids that several endpoints share. */
function makeIdsUnique(paths: Contract['paths']) {
  const endpoints = Object.entries(paths).flatMap(([path, operations]) =>
    Object.entries(operations).map(([method, operation]) => ({ path, method, operation })),
  )
  for (const sameId of groupBy(endpoints, ({ operation }) => operation.operationId)) {
    if (sameId.length === 1) continue
    for (const { path, method, operation } of sameId)
      operation.operationId = [operation.operationId, method, ...path.match(/\w+/g)!].join('_')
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
    return paths.map(address => {
      const [path, query] = address.split('?')
      // Add the names in the path's own query, such as `?config`.
      const properties = { ...fieldsSchema.properties }
      for (const name of new URLSearchParams(query).keys()) properties[name] = { type: 'string' }
      return {
        ...call,
        name: call.name || path.split('/').pop()!,
        path,
        fields: { ...fieldsSchema, properties },
        data: call.hasFallback ? nullableData : dataSchema,
      }
    })
  }

  const requests = findApiCalls(program).flatMap(toRequests)
  const paths: Contract['paths'] = {}
  // The names of path parameters may differ between the functions that call an endpoint.
  const withoutNames = (path: string) => path.replace(/\{\w+\}/g, '{}')
  for (const samePath of groupBy(requests, ({ path }) => withoutNames(path))) {
    const [{ path }] = samePath
    const operations = groupBy(samePath, ({ method }) => method).map(sameEndpoint => [
      sameEndpoint[0].method,
      toOperation(path, sameEndpoint),
    ])
    paths[path] = Object.fromEntries(operations)
  }
  makeIdsUnique(paths)
  return {
    openapi: '3.1.0',
    info: { title: '岚栖优选', version: '1', description },
    servers: [{ url: '/api', description: 'VITE_API_HOST' }],
    tags: servers,
    paths,
    components: { schemas, securitySchemes },
  }
}
