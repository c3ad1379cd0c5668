/**
 * Version of the text in `privacyPrompt`. Increase it with each new text, so that members are asked
 * again. It is in a file of its own because every start reads it, but rarely needs the prompt.
 */
export const promptVersion = '1'
