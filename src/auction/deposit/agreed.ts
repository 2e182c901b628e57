import { ref } from 'vue'

/** The lot whose bidding agreement was accepted last, for as long as the app runs. */
export const agreement_id = ref('')
