import type { Contract } from './contract.ts'
import type { Schema } from './schema.ts'

const isNumericText = (value: unknown) =>
  typeof value === 'string' && value.trim() !== '' && !Number.isNaN(Number(value))
/** Longer numbers, such as order numbers, lose digits when JSON is parsed. */
const isExactNumber = (value: unknown) =>
  typeof value === 'number' && Math.abs(value) <= Number.MAX_SAFE_INTEGER
/** PHP servers send an empty record as an empty list. */
const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length
/** Refusals may contain empty data. */
const isEmpty = (data: unknown) => !data || (typeof data === 'object' && !Object.keys(data).length)

/** JSON type of a value, as in `Schema.type`. */
function typeOf(value: unknown): string {
  if (value === null) return 'null'
  return Array.isArray(value) ? 'array' : typeof value
}
const typeNames: Record<string, string> = { string: 'text', array: 'list', object: 'record' }
const toTypeName = (type: string) => typeNames[type] ?? type

/**
 * Creates a function that compares a response with the contract and returns the differences, such
 * as "GET /api/shop/order/{id}: data.order_no is missing". The texts contain no values of the reply
 * except its code.
 */
export function createReplyCheck({ paths, components }: Contract) {
  const resolve = (schema: Schema): Schema =>
    schema.$ref ? components.schemas[schema.$ref.split('/').pop()!] : schema

  /** Whether the value itself is allowed, without its fields. */
  function isAllowed(schema: Schema, value: unknown): boolean {
    const { anyOf, allOf, type, enum: constants, const: constant } = resolve(schema)
    if (anyOf) return anyOf.some(part => isAllowed(part, value))
    if (allOf) return allOf.every(part => isAllowed(part, value))
    if (constants) return constants.some(one => String(one) === String(value))
    if (constant !== undefined) return String(constant) === String(value)
    if (!type) return true
    const types = [type].flat()
    return (
      types.includes(typeOf(value)) ||
      (types.includes('number') && isNumericText(value)) ||
      (types.includes('string') && isExactNumber(value)) ||
      (types.includes('object') && isEmptyList(value))
    )
  }
  /** Lists the types and constants that a schema allows. */
  function expectedNames(schema: Schema): string[] {
    const { anyOf, allOf, type = [], enum: constants, const: constant } = resolve(schema)
    if (anyOf || allOf) return [...new Set((anyOf ?? allOf)!.flatMap(expectedNames))]
    if (constants) return constants.map(String)
    return constant !== undefined ? [String(constant)] : [type].flat().map(toTypeName)
  }

  function findDifferences(schema: Schema, value: any, at: string): string[] {
    if (!isAllowed(schema, value)) {
      const expected = expectedNames(schema).join(' or ')
      return [`${at}: ${toTypeName(typeOf(value))} instead of ${expected}`]
    }
    const { anyOf, allOf, type, items, ...record } = resolve(schema)
    if (allOf) return allOf.flatMap(part => findDifferences(part, value, at))
    if (anyOf) {
      // Report the differences from the most similar alternative.
      const [fewest] = anyOf
        .filter(part => isAllowed(part, value))
        .map(part => findDifferences(part, value, at))
        .sort((a, b) => a.length - b.length)
      return fewest
    }
    const isRecord = type === 'object'
    if (isRecord) return findFieldDifferences(record, value, at)
    return items && Array.isArray(value)
      ? value.flatMap(row => findDifferences(items, row, `${at}[]`))
      : []
  }

  function findFieldDifferences(
    { properties = {}, required = [], additionalProperties }: Schema,
    value: Record<string, unknown>,
    at: string,
  ): string[] {
    const differences: string[] = []
    for (const [name, schema] of Object.entries(properties)) {
      const field = value[name]
      const place = at ? `${at}.${name}` : name
      const mayBeNull = !required.includes(name) || isAllowed(schema, null)
      const isAbsent = field === undefined || field === null
      if (isAbsent && mayBeNull) continue
      if (field === undefined) differences.push(`${place} is missing`)
      else differences.push(...findDifferences(schema, field, place))
    }
    if (additionalProperties)
      for (const [name, field] of Object.entries(value))
        // The name may be data, such as a phone number: do not show it.
        if (!(name in properties))
          differences.push(...findDifferences(additionalProperties, field, `${at}.{key}`))
    return differences
  }

  const endpoints = Object.entries(paths)
    .map(([path, operations]) => ({
      path,
      operations,
      pattern: new RegExp(`^(/api)?${path.replace(/\{\w+\}/g, '[^/]+')}$`),
    }))
    // `/shop/order/evaluate` also matches the pattern of `/shop/order/{id}`: try exact paths first.
    .sort((a, b) => a.path.split('{').length - b.path.split('{').length)

  /** Compares a JSON record with the schema of the endpoint's replies. */
  function checkReply(schema: Schema, reply: any): string[] {
    const { code, status, data } = schema.properties!
    const [name, success] = code ? ['code', code] : ['status', status]
    const value = reply[name]
    // Older services may also reply with a code instead of a status.
    if (!code && value === undefined) return []
    const isSuccess = value === undefined || isAllowed(success, value)
    if (isSuccess) return findDifferences(schema, reply, '')

    const hasData = !isEmpty(reply.data)
    const isDataKnown = schema.required!.includes('data')
    const hasValidData = hasData && isDataKnown && !findDifferences(data, reply.data, '').length
    // Many servers use 200 for every success. No refusal has this code.
    const isMeantAsSuccess = hasValidData || String(value) === '200'
    const found = `${name} ${value}${hasData ? ' with data' : ''}`
    return isMeantAsSuccess ? [`${found}; success has ${name} ${success.const}`] : []
  }

  function checkResponse(schema: Schema | undefined, reply: any, httpStatus: number): string[] {
    // The browser has the reply in its cache.
    const isUnchanged = httpStatus === 304
    if (isUnchanged) return []
    const isRecord = typeOf(reply) === 'object'
    // A refusal may have any HTTP status, but frameworks also send JSON for crashes and for endpoints
    // that do not exist.
    const isMissing = httpStatus === 404 && String(reply?.code) === '404'
    const mayBeRefusal = isRecord && 'code' in reply && httpStatus < 500 && !isMissing
    if (httpStatus >= 300 && !mayBeRefusal) return [`HTTP ${httpStatus}`]
    if (!schema) return []
    return isRecord ? checkReply(schema, reply) : ['no JSON record']
  }

  /** `reply` is undefined if the body of the response is not JSON. */
  return (method: string, url: string, reply: unknown, httpStatus = 200): string[] => {
    const [urlPath] = url.split('?')
    const endpoint = endpoints.find(
      ({ pattern, operations }) => pattern.test(urlPath) && operations[method.toLowerCase()],
    )
    const operation = endpoint?.operations[method.toLowerCase()]
    const schema = operation?.responses[200].content['application/json']?.schema
    const path = endpoint ? `/api${endpoint.path}` : urlPath
    const differences = checkResponse(schema, reply, httpStatus)
    return [...new Set(differences)].map(text => `${method} ${path}: ${text}`)
  }
}
