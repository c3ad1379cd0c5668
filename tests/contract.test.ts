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

it.each<[content: string, reply: object]>([
  ['numbers as text, and text as a number', { data: { order_no: 7, status: '1' } }],
  ['null in an optional field, and an unknown field', { data: { ...valid, remark: null, x: 1 } }],
  ['an empty list instead of an empty record', { data: { ...valid, phones: [] } }],
  ['a refusal without data', { code: 0, data: null }],
])('accepts %s', (_, reply) => {
  expect(checkResponse({ code: '1', ...reply })).toEqual([])
})

it.each<[difference: string, data: object | null, messages: string[]]>([
  ['a success without data', null, ['data: null instead of record']],
  ['a missing required field', { status: 2 }, ['data.order_no is missing']],
  [
    'values of another type',
    { ...valid, status: {}, store: [1] },
    ['data.status: record instead of 1 or 2', 'data.store: list instead of record or text'],
  ],
  [
    'a long order number that is no text, and thus loses digits',
    { ...valid, order_no: 2 ** 80 },
    ['data.order_no: number instead of text'],
  ],
  [
    'the same difference in several rows of a list only once',
    { ...valid, goods: [{ num: 'many' }, { num: 'few' }, { num: 3 }] },
    ['data.goods[].num: text instead of number'],
  ],
  [
    'only the differences from the most similar of several allowed types',
    { ...valid, store: { id: 4 } },
    ['data.store.name is missing'],
  ],
  [
    'a wrong value without its key, which may be personal data',
    { ...valid, phones: { 13800138000: {} } },
    ['data.phones.{key}: record instead of number'],
  ],
])('reports %s', (_, data, messages) => {
  expect(checkResponse({ code: '1', data })).toEqual(
    messages.map(message => `GET /api/shop/order/{id}: ${message}`),
  )
})

it.each<[response: string, httpStatus: number, reply: unknown, message: string]>([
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
])('reports %s', (_, httpStatus, reply, message) => {
  expect(checkResponse(reply, httpStatus)).toEqual([`GET /api/shop/order/{id}: ${message}`])
})

it.each<[response: string, httpStatus: number, reply: unknown]>([
  ['a refusal because of a missing record', 404, { code: 0, msg: '订单不存在' }],
  ['an unchanged reply without a body', 304, undefined],
  ['a refusal with a status of its own', 400, { code: 0, msg: '密码错误', data: [] }],
  ['a refusal with details', 200, { code: 422, data: { mobile: '请输入手机号' } }],
])('accepts %s', (_, httpStatus, reply) => {
  expect(checkResponse(reply, httpStatus)).toEqual([])
})
