import kit from 'element-plus/es/locale/lang/zh-hk';

const { pagination, popconfirm } = kit.el;

/** The kit's own table, with entries counted as "條" and the same word on every confirming button. */
export default {
  ...kit,
  el: {
    ...kit.el,
    pagination: { ...pagination, total: '共 {total} 條' },
    popconfirm: { ...popconfirm, confirmButtonText: '確定' },
  },
};
