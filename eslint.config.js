import { dirname, relative, resolve, sep } from 'node:path'
import { defineConfigWithVueTs, vueTsConfigs } from '@vue/eslint-config-typescript'
import prettier from 'eslint-config-prettier'
import sorting from 'eslint-plugin-simple-import-sort'
import vue from 'eslint-plugin-vue'

/** The shared layers of `src/`, from the lowest to the highest. All other folders are feature folders, above them. */
const LAYERS = ['settings', 'look', 'platform', 'shell', 'common', 'trade']

/**
 * Checks the imports in `src/`. A layer may import only from itself and from lower layers. From another feature folder,
 * a feature may import only `api.ts`. Only `screens.ts` may import screens.
 */
const importRule = {
  create({ filename, report }) {
    const pathInSrc = (file) => relative(resolve('src'), file).split(sep)
    const [from, name] = pathInSrc(filename)
    const check = (node) => {
      if (!node.source?.value?.startsWith?.('.')) return
      const [to, ...inner] = pathInSrc(resolve(dirname(filename), node.source.value))
      const [fromLayer, toLayer] = [LAYERS.indexOf(from), LAYERS.indexOf(to)] // -1: a feature folder
      const fail = (message) => report({ node, message })
      if (from !== to && toLayer < 0 && (fromLayer >= 0 || inner.join() !== 'api'))
        fail(
          `${from}/ must not import ${to}/${inner.join('/')}. Only other feature folders may import from ${to}/, and only its api.ts. Move shared code to a layer, such as trade/ or common/.`,
        )
      else if (fromLayer >= 0 && toLayer > fromLayer)
        fail(
          `${from}/ must not import ${to}/, which is a higher layer. Move the shared code to ${from}/ or a lower layer.`,
        )
      else if (toLayer < 0 && inner.length === 1 && inner[0].endsWith('.vue') && name !== 'screens.ts')
        fail("Don't import a screen. Open it by its route: screen.open('/path/of/the/screen').")
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

/**
 * Finds tap actions that await a request or a dialog without `screen.ifStillHere`. They would continue after the user
 * has left the screen. Also finds such requests and dialogs inside `latest(…)` and `showLoadingWhile(…)`.
 */
const AWAIT_WITHOUT_IF_STILL_HERE = {
  selector:
    ':matches(CallExpression[callee.name="useTapAction"], CallExpression[callee.property.name="handleSubmit"]) :matches(AwaitExpression, AwaitExpression > CallExpression[callee.name=/^(latest|showLoadingWhile)$/]) > CallExpression[callee.name=/^(ask($|[A-Z])|showConfirm$)/]',
  message:
    'Write `await screen.ifStillHere(ask…())`. It ends the action of the tap if the user has left the screen meanwhile.',
}

/** Finds regular expressions with a lookbehind. Before iOS 16.4, no file loads that contains one. */
const LOOKBEHIND = {
  selector: 'Literal[regex.pattern=/\\(\\?<[=!]/]',
  message: "iOS 16.0 to 16.3 can't load a file that contains a lookbehind, (?<=…) or (?<!…).",
}

/** Finds URLs with unencoded values: template strings without the tag `uri`, and texts that are joined with "+". */
const UNENCODED_URLS = [
  ':not(TaggedTemplateExpression) > TemplateLiteral:has(> TemplateElement[tail=false][value.raw=/[/=]/])',
  'BinaryExpression[operator="+"]:matches([left.value=/[/=]/], [right.value=/[/=]/])',
  'CallExpression[callee.property.name=/^(get|list|post|put|upload|text)$/] > BinaryExpression:first-child',
].map((selector) => ({ selector, message: 'Write this URL as uri`/path/${value}`, which encodes the values.' }))

/** Rules about requests. Only `api.ts` files and the layers `platform` and `shell` send them. */
const requestRules = [
  {
    files: ['src/*/**'],
    ignores: ['src/{platform,shell}/**', '**/api.ts', '**/*.test.ts'],
    rules: {
      'no-restricted-globals': [
        'error',
        { name: 'fetch', message: "Write a function for this request in the folder's api.ts." },
      ],
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '/shell/server$',
              importNames: ['server', 'aiServer', 'createClient'],
              message: "Write a function for this request in the folder's api.ts.",
            },
          ],
        },
      ],
    },
  },
  { files: ['src/*/**'], rules: { 'no-restricted-syntax': ['error', AWAIT_WITHOUT_IF_STILL_HERE, LOOKBEHIND] } },
  {
    files: [
      'src/**/api.ts',
      'src/shell/{signed_in_user,session,launch,remote_config}.ts',
      'src/auction/bidding/{socket,live_bids}.ts',
    ],
    rules: { 'no-restricted-syntax': ['error', AWAIT_WITHOUT_IF_STILL_HERE, LOOKBEHIND, ...UNENCODED_URLS] },
  },
]

export default defineConfigWithVueTs(
  { ignores: ['dist', 'android', 'ios', 'node_modules'] },
  vue.configs['flat/essential'],
  vueTsConfigs.recommended,
  prettier,
  {
    plugins: { sorting },
    rules: {
      'sorting/imports': ['error', { groups: [['^\\u0000', '^node:', '^@?\\w', '^\\.']] }],
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_' }],
      'no-console': ['error', { allow: ['warn', 'error'] }],
    },
  },
  { files: ['tools/**', 'sandbox/**'], rules: { 'no-console': 'off' } },
  ...requestRules,
  { files: ['src/*/**'], plugins: { kalvo: { rules: { imports: importRule } } }, rules: { 'kalvo/imports': 'error' } },
)
