import DOMPurify from 'dompurify'

const TAGS =
  'a b blockquote br code col colgroup dd del div dl dt em h1 h2 h3 h4 h5 h6 hr i img ins li ol p pre s small span ' +
  'strong sub sup table tbody td tfoot th thead tr u ul'
/** Allowed attributes that never contain a URL. `ADD_URI_SAFE_ATTR` exempts them from the check for http and https. */
const PLAIN = ['align', 'alt', 'colspan', 'height', 'nowrap', 'rowspan', 'start', 'title', 'width']

/**
 * Sanitises HTML from outside the app, which must never be rendered without this step. Keeps text, tables and pictures, and
 * removes scripts, styles, forms and frames. Links must be http or https; pictures may also be data URLs.
 */
export const sanitizeMarkup = (markup: string): string =>
  DOMPurify.sanitize(markup, {
    ALLOWED_TAGS: TAGS.split(' '),
    ALLOWED_ATTR: ['href', 'src', ...PLAIN],
    ADD_URI_SAFE_ATTR: PLAIN,
    ALLOWED_URI_REGEXP: /^https?:\/\//i,
  })
