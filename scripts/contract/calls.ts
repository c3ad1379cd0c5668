import ts from 'typescript'

export type Server = 'main' | 'partner' | 'payment'
type Method = 'get' | 'post' | 'put' | 'delete'

/** The server behind each API client. */
const clientServers: Record<string, Server | undefined> = {
  requestClient: 'main',
  videoRequestClient: 'main',
  addressClient: 'main',
  partnerClient: 'partner',
  merchantClient: 'partner',
  sellerClient: 'partner',
  legacyPayClient: 'payment',
}
/** HTTP methods of the API clients' functions. */
const clientMethods: Record<string, Method | undefined> = {
  get: 'get',
  post: 'post',
  read: 'post',
  upload: 'post',
  put: 'put',
  delete: 'delete',
}
/** Functions of `src/request` that send a request without naming a client. */
const requestFunctions: Record<string, { method: Method; server: Server } | undefined> = {
  cpsGet: { method: 'get', server: 'partner' },
  cpsPost: { method: 'post', server: 'partner' },
  chatStream: { method: 'post', server: 'main' },
}

/** A call in the app's source that sends a request. */
export interface ApiCall {
  /** The function that contains the call. Empty if a page calls the API client directly. */
  name: string
  comment: string
  server: Server
  method: Method
  /** Paths that the call can request, such as `/shop/order/{id}`; some have a query. */
  paths: string[]
  /** Type of the request's data; several if the fields differ between requests. */
  fields: ts.Type[]
  isUpload: boolean
  /** Type of the reply's `data`, or undefined if the reply is a stream of text. */
  data?: ts.Type
  /** Whether the app has a replacement for data that are null. */
  hasFallback: boolean
  /** The value of `code` that means success. */
  successCode: number
  /** For replies of older services, which have a `status` instead of a `code`. */
  successStatus?: number
}

/** Finds all calls in the app's source that send a request to an API server. */
export function findApiCalls(program: ts.Program): ApiCall[] {
  const checker = program.getTypeChecker()
  const allCalls: ts.CallExpression[] = []
  function collectCalls(node: ts.Node) {
    if (ts.isCallExpression(node)) allCalls.push(node)
    ts.forEachChild(node, collectCalls)
  }
  for (const file of program.getSourceFiles())
    if (!file.isDeclarationFile && !isInRequestFolder(file)) collectCalls(file)

  const calledName = ({ expression }: ts.CallExpression) =>
    ts.isPropertyAccessExpression(expression) ? expression.name.text : expression.getText()
  const calledFunction = (call: ts.CallExpression) =>
    checker.getResolvedSignature(call)?.declaration

  /** Returns the expressions from which a parameter of a function gets its value. */
  function argumentsOf(parameter: ts.ParameterDeclaration): ts.Expression[] {
    const { parent: owner, initializer } = parameter
    const index = owner.parameters.indexOf(parameter)
    const ownerName = nameOf(owner)?.text
    const passed = allCalls
      .filter(call => calledName(call) === ownerName && calledFunction(call) === owner)
      .map(call => call.arguments[index])
    return [...passed, initializer].filter(argument => argument !== undefined)
  }
  function parameterOf(node: ts.Expression): ts.ParameterDeclaration | undefined {
    const declaration = checker.getSymbolAtLocation(node)?.valueDeclaration
    return declaration && ts.isParameter(declaration) ? declaration : undefined
  }

  function serverOf(client: ts.Expression): Server {
    const server = clientServers[client.getText()]
    if (server) return server
    const parameter = parameterOf(client)
    const [argument] = parameter ? argumentsOf(parameter) : []
    if (!argument) throw new Error(`Add ${client.getText()} to clientServers`)
    return serverOf(argument)
  }

  /**
   * Returns all texts that a part of a path can have. A value that is only known at runtime becomes
   * `{name}`, unless the path begins with it: then it is a parameter, and its callers pass a text.
   */
  function textsOf(part: ts.Expression, isStart: boolean): string[] {
    if (ts.isTemplateExpression(part)) {
      let texts = [part.head.text]
      for (const { expression, literal } of part.templateSpans) {
        const values = textsOf(expression, isStart && texts.includes(''))
        texts = texts.flatMap(text => values.map(value => text + value + literal.text))
      }
      return texts
    }
    if (ts.isConditionalExpression(part))
      return [part.whenTrue, part.whenFalse].flatMap(branch => textsOf(branch, isStart))
    const type = checker.getTypeAtLocation(part)
    const types = type.isUnion() ? type.types : [type]
    if (types.every(one => one.isStringLiteral())) return types.map(one => one.value)
    const parameter = isStart ? parameterOf(part) : undefined
    if (parameter) return argumentsOf(parameter).flatMap(argument => textsOf(argument, true))
    const lastName = part.getText().match(/\w+(?=\W*$)/)?.[0]
    return [`{${lastName}}`]
  }

  /** Returns the value that a call itself sets for one of the request's options. */
  function optionOf(options: ts.Expression | undefined, name: string): string | undefined {
    const property = options && checker.getTypeAtLocation(options).getProperty(name)
    // A spread after the option, as in `{ successCode: 0, ...options }`, adds a second declaration.
    return property?.declarations?.find(ts.isPropertyAssignment)?.initializer.getText()
  }

  /** Returns name and comment of the function that contains a call. */
  function describeCaller(call: ts.CallExpression) {
    const caller = ts.findAncestor(call, node => !!nameOf(node))
    const name = caller && nameOf(caller)
    const symbol = name && checker.getSymbolAtLocation(name)
    const comment = ts.displayPartsToString(symbol?.getDocumentationComment(checker))
    return { name: name?.text ?? '', comment }
  }

  /** Returns the types of a request's data. Throws if they do not say which fields are sent. */
  function fieldTypesOf(fields: ts.Expression): ts.Type[] {
    const type = checker.getTypeAtLocation(fields)
    const types = type.isUnion() ? type.types : [type]
    const areKnown = types.some(one => checker.getPropertiesOfType(one).length)
    if (!areKnown && fields.getText() !== '{}')
      throw new Error(`Declare the fields of the request ${fields.parent.getText()}`)
    return types
  }

  /** Describes a call, or returns undefined if it sends no request. */
  function toApiCall(call: ts.CallExpression): ApiCall | undefined {
    const { expression } = call
    const called = calledName(call)
    const client = ts.isPropertyAccessExpression(expression) ? expression.expression : undefined
    const method = client ? clientMethods[called] : requestFunctions[called]?.method
    if (!method || !isInRequestFolder(calledFunction(call))) return undefined

    const [path, fields, options] = call.arguments
    const data = checker.getAwaitedType(checker.getTypeAtLocation(call))?.getProperty('data')
    const server = client ? serverOf(client) : requestFunctions[called]!.server
    const successStatus =
      optionOf(options, 'successStatus') ?? (server === 'payment' ? 0 : undefined)
    return {
      ...describeCaller(call),
      server,
      method,
      paths: textsOf(path, true).map(text => text.replace(/^\/?/, '/')),
      fields: fields ? fieldTypesOf(fields) : [],
      isUpload: called === 'upload',
      data: data && checker.getTypeOfSymbol(data),
      hasFallback: optionOf(options, 'fallback') !== undefined,
      successCode: Number(optionOf(options, 'successCode') ?? 1),
      successStatus: successStatus === undefined ? undefined : Number(successStatus),
    }
  }
  return allCalls.map(toApiCall).filter(call => call !== undefined)
}

/** Whether a function belongs to the API clients. */
const isInRequestFolder = (node?: ts.Node) =>
  !!node && node.getSourceFile().fileName.includes('/src/request/')

/** Returns the name of a function or of the constant or property that holds it. */
function nameOf(node: ts.Node): ts.Identifier | undefined {
  if (!ts.isFunctionLike(node)) return undefined
  const { name } = (node.name ? node : node.parent) as ts.NamedDeclaration
  return name && ts.isIdentifier(name) ? name : undefined
}
