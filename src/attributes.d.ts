import 'vue'

declare module 'vue' {
  /**
   * Attributes and events that every component accepts without declaring them, and passes to its
   * root element. The type check rejects all others, except for `class`, `style` and `data-*`.
   */
  interface ComponentCustomProps {
    role?: string
    tabindex?: string | number
    inert?: boolean
    onFocusin?: (event: FocusEvent) => void
    onFocusout?: (event: FocusEvent) => void
    onContextmenu?: (event: MouseEvent) => void
    onAnimationend?: (event: AnimationEvent) => void
    onBackKey?: () => void
    /** Modifiers of `v-model`, such as `v-model.trim`. */
    modelModifiers?: { trim?: true }
  }
}
