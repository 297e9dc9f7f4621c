// The client keeps the sign-in page only if a second document has loaded before loading first stops. So this one
// moves on inside its own `load` event, which the browser counts as the same loading.
addEventListener('load', () => location.replace(document.querySelector('a').href));
