import DOMPurify from 'dompurify'

const TAGS =
  'a b blockquote br code col colgroup dd del div dl dt em h1 h2 h3 h4 h5 h6 hr i img ins li ol p pre s small span ' +
  'strong sub sup table tbody td tfoot th thead tr u ul'
/** Attributes that hold no address. */
const PLAIN = ['align', 'alt', 'colspan', 'height', 'nowrap', 'rowspan', 'start', 'title', 'width']

/**
 * The one gate through which markup from outside enters a page: words, tables and pictures, without scripts, styles,
 * forms or frames. Links lead to web addresses only, pictures may also be held in the text itself.
 */
export const sanitizeMarkup = (markup: string): string =>
  DOMPurify.sanitize(markup, {
    ALLOWED_TAGS: TAGS.split(' '),
    ALLOWED_ATTR: ['href', 'src', ...PLAIN],
    ADD_URI_SAFE_ATTR: PLAIN,
    ALLOWED_URI_REGEXP: /^https?:\/\//i,
  })
