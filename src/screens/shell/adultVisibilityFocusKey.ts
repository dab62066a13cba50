/** Names the sidebar's entry for adult content in the focus memory: it takes the focus when home is shown again. */
export const ADULT_VISIBILITY_FOCUS_KEY = 'adult-visibility';
