// @vitest-environment node
import { expect, it } from 'vitest'
import { createReplyCheck } from '../scripts/contract/check'
import type { Contract } from '../scripts/contract/contract'
import type { Schema } from '../scripts/contract/schema'

const text: Schema = { type: 'string' }
const number: Schema = { type: 'number' }
const order: Schema = {
  type: 'object',
  properties: {
    order_no: text,
    status: { enum: [1, 2] },
    goods: { type: 'array', items: { type: 'object', properties: { num: number } } },
    remark: text,
    store: { anyOf: [{ type: 'object', properties: { name: text }, required: ['name'] }, text] },
    phones: { type: 'object', additionalProperties: number },
  },
  required: ['order_no', 'status'],
}
const reply: Schema = {
  type: 'object',
  properties: { code: { const: 1 }, data: { $ref: '#/components/schemas/Order' } },
  required: ['code', 'data'],
}
const contract = {
  paths: {
    '/shop/order/{id}': {
      get: { responses: { 200: { content: { 'application/json': { schema: reply } } } } },
    },
  },
  components: { schemas: { Order: order } },
} as unknown as Contract

/** Checks a response to the request for an order. */
const checkResponse = (reply: unknown, httpStatus?: number) =>
  createReplyCheck(contract)('GET', '/api/shop/order/7?from=list', reply, httpStatus)

const valid = { order_no: 'A1', status: 1 }
it.each<[rule: string, reply: unknown, differences: string[]]>([
  ['numbers may be text, and text a number', { data: { order_no: 7, status: '1' } }, []],
  ['optional fields may be null, and others added', { data: { ...valid, remark: null, x: 1 } }, []],
  ['an empty record may be a list', { data: { ...valid, phones: [] } }, []],
  ['a refusal has no data', { code: 0, data: null }, []],
  ['a success has data', { data: null }, ['data: null instead of record']],
  ['required fields must exist', { data: { status: 2 } }, ['data.order_no is missing']],
  [
    'a value has another type',
    { data: { ...valid, status: {}, store: [1] } },
    ['data.status: record instead of 1 or 2', 'data.store: list instead of record or text'],
  ],
  [
    'long order numbers must be text',
    { data: { ...valid, order_no: 2 ** 80 } },
    ['data.order_no: number instead of text'],
  ],
  [
    'rows of a list with the same difference count once',
    { data: { ...valid, goods: [{ num: 'many' }, { num: 'few' }, { num: 3 }] } },
    ['data.goods[].num: text instead of number'],
  ],
  [
    'the most similar alternative counts',
    { data: { ...valid, store: { id: 4 } } },
    ['data.store.name is missing'],
  ],
  [
    'keys that are data are not shown',
    { data: { ...valid, phones: { 13800138000: {} } } },
    ['data.phones.{key}: record instead of number'],
  ],
])('compares a reply with the contract: %s', (_, reply, differences) => {
  const found = checkResponse({ code: '1', ...(reply as object) })
  expect(found).toEqual(differences.map(difference => `GET /api/shop/order/{id}: ${difference}`))
})

it.each<[response: string, httpStatus: number, reply: unknown, difference?: string]>([
  ['a missing endpoint', 404, { code: 404, msg: 'Not found' }, 'HTTP 404'],
  ['a crash', 500, { code: 500, msg: 'Error' }, 'HTTP 500'],
  ['a page instead of JSON', 200, undefined, 'no JSON record'],
  [
    'a success with another code',
    200,
    { code: 200, data: valid },
    'code 200 with data; success has code 1',
  ],
  ['another code without data', 200, { code: 200, data: [] }, 'code 200; success has code 1'],
  ['a refusal of a missing record', 404, { code: 0, msg: '订单不存在' }],
  ['an unchanged reply without a body', 304, undefined],
  ['a refusal with a status of its own', 400, { code: 0, msg: '密码错误', data: [] }],
  ['a refusal with details', 200, { code: 422, data: { mobile: '请输入手机号' } }],
])(
  'reports a failure, but no refusal or unchanged reply: %s',
  (_, httpStatus, reply, difference) => {
    const found = checkResponse(reply, httpStatus)
    expect(found).toEqual(difference ? [`GET /api/shop/order/{id}: ${difference}`] : [])
  },
)
