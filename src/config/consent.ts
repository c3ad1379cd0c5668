/** Raised with a new text of `privacyPrompt`, so that it is asked again. Every start reads this, and the prompt only when it is due. */
export const promptVersion = '1'
