/** Tests reach pages only through scripts that name them. */
declare module '*.vue' {
  import type { Component } from 'vue';

  const component: Component;
  export default component;
}
