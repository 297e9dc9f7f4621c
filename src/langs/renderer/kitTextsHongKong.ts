import kit from 'element-plus/es/locale/lang/zh-hk';

/** The kit's own table, with the same word on every confirming button. */
export default { ...kit, el: { ...kit.el, popconfirm: { ...kit.el.popconfirm, confirmButtonText: '確定' } } };
