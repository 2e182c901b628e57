/** The mail address that a store gives to its customers. */
export const MAIL = /^[\w.-]+@[A-Za-z\d-]+(\.[A-Za-z\d-]+)*\.[A-Za-z\d]{2,6}$/
