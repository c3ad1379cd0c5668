/**
 * Version of the text in `privacyPrompt`. Increase it whenever the text changes, so that members
 * are asked again. It has its own file because every start reads it, but loads the prompt only if
 * needed.
 */
export const promptVersion = '1'
